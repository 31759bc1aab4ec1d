import './control/page.css';
import './control/panels.css';
import './cast/cast-bar.css';
import './pan-pad.css';
import './keystone/keystone.css';
import { startCast } from './cast/cast.ts';
import { startProjectorGates } from './gates.ts';
import { startKeystoneCalibration } from './keystone/calibration.ts';
import { startKeystone } from './keystone/keystone.ts';
import { startPanPad } from './pan-pad.ts';
import { startFrameSender } from './sender.ts';

export const PROJECTOR = [
  startFrameSender,
  startProjectorGates,
  startKeystone,
  startKeystoneCalibration,
  startPanPad,
  startCast,
];
