import './sheets.css';
import './stock/stock.css';
import './booking/booking.css';
import './plan/plan.css';
import { onPress } from '../shell/dom.ts';
import { services } from '../shell/services.ts';
import { openBooking } from './booking/booking.ts';
import { openBeadConfirm, startPlan } from './plan/plan.ts';
import { startDepotSheets } from './sheets.ts';
import { openBeanDepot, refreshDepot, startStock } from './stock/stock.ts';

export function startDepot(): void {
  Object.assign(services, { openBeanDepot, openBeadConfirm });
  onPress('btInBtn', () => openBooking('in', refreshDepot));
  onPress('btOutBtn', () => openBooking('out', refreshDepot));
  startStock();
  startPlan();
  startDepotSheets();
}
