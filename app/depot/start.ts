/*
 * Loads the depot's styles and lists its start functions without calling any of them.
 */
import './sheets.css';
import './stock/stock.css';
import './booking/booking.css';
import './plan/plan.css';
import { startPlan } from './plan/plan.ts';
import { startDepotSheets } from './sheets.ts';
import { startStock } from './stock/stock.ts';

export const DEPOT = [startStock, startPlan, startDepotSheets];
