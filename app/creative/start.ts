/*
 * Pulls in the styles of the creative pages and lists their start functions in order. None is
 * called here; that is left to whoever imports CREATIVE.
 */
import './calligraphy/calligraphy.css';
import './draw/draw.css';
import './draw/legend.css';
import './filters/filter-bar.css';
import './grids/grids.css';
import { startCalligraphy } from './calligraphy/calligraphy.ts';
import { startDrawPage } from './draw/draw.ts';
import { startLegend } from './draw/legend.ts';
import { startFilterBar } from './filters/filter-bar.ts';
import { startFilters } from './filters/load.ts';
import { startGrids } from './grids/grids.ts';

export const CREATIVE = [
  startFilters,
  startFilterBar,
  startDrawPage,
  startLegend,
  startCalligraphy,
  startGrids,
];
