import './source/source.css';
import './check-grid/check-grid.css';
import './colour-check/colour-check.css';
import './read-fail/read-fail.css';
import './share-link/share-link.css';
import './manual/stage.css';
import './manual/align/align.css';
import './manual/region/region.css';
import './manual/legend-box/legend-box.css';
import { startRecognition } from './flow.ts';
import { startChartSource } from './source/source.ts';

export const RECOGNITION = [startChartSource, startRecognition];
