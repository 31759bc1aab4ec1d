import { fullscreen } from '../../pattern/fullscreen/state.ts';
import { setBodyState } from '../../shell/body-state.ts';
import { services } from '../../shell/services.ts';
import { removeText } from '../../shell/storage.ts';

export function clearKeystoneState(): void {
  Object.assign(fullscreen, {
    keystoneActive: false,
    keystoneCorners: null,
    keystoneCalibrating: false,
    panX: 0,
    panY: 0,
  });
  setBodyState('keystone-calibrating', false);
  for (const key of ['zqlt_keystone', 'zqlt_keystone_home', 'zqlt_pan']) removeText(key);
}

export function startKeystone(): void {
  services.clearKeystoneState = clearKeystoneState;
}
