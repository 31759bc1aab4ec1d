import { exitBeadingPage } from './beading/guide.ts';
import { closeSheetIfAny } from './beading/sheets.ts';
import { closeDetail } from './community/detail/detail.ts';
import { leaveLibraryTab } from './community/list/list.ts';
import { closePick } from './community/publish/pick.ts';
import { closeCalligraphyPage } from './creative/calligraphy/calligraphy.ts';
import { closeDrawPage } from './creative/draw/draw.ts';
import { closeGridPage } from './creative/grids/grids.ts';
import { closeBooking } from './depot/booking/booking.ts';
import { leaveBeadPlan } from './depot/plan/plan.ts';
import { hideMyDrawingsPage } from './drawings/page.ts';
import { exitEditorToHome, stepFullscreenBack } from './fullscreen/leave.ts';
import { stepTutorialBack } from './home/tutorial/tutorial.ts';
import { closePhotoPage } from './photo/photo.ts';
import { closeTools } from './photo/preview-edit.ts';
import { stepProjectorBack } from './projector/control/page.ts';
import { cancelCorners } from './projector/keystone/calibration.ts';
import { leaveCheckGrid } from './recognition/check-grid/check-grid.ts';
import { closeAssignLayer } from './recognition/colour-check/assign.ts';
import { closeColourCheck } from './recognition/colour-check/colour-check.ts';
import { backToManualAlign, backToManualRegion, exitManualFlow } from './recognition/manual/flow.ts';
import { stepReadFailBack } from './recognition/read-fail/read-fail.ts';
import { closeShareLink } from './recognition/share-link/share-link.ts';
import { closeChartSource } from './recognition/source/source.ts';
import type { Page } from './shell/back-router.ts';
import { leaveLoading } from './shell/loading.ts';

/** Every page and sheet, topmost first. The back key closes the first that is open, a tab all that lie under its bar. */
export const PAGES: readonly Page[] = [
  { id: 'colorPickerOverlay' },
  { id: 'mergeDialog', isUnderBar: true },
  { id: 'zqmemAuthMask', close() {} }, // only its own buttons close it: a code may be on its way
  { id: 'myOverlay' },
  { back: stepProjectorBack },
  { id: 'btActMask' }, // also over the plan
  { id: 'bcReplaceMask' },
  { id: 'bcPage', close: leaveBeadPlan },
  { id: 'bdSummary' },
  { id: 'bdSettingsPage' },
  { back: closeSheetIfAny },
  { id: 'bdPage', close: exitBeadingPage },
  { id: 'loadingOverlay', close: leaveLoading },
  { id: 'webdocMask', close() {} }, // as the page says: 关闭
  { id: 'ptcPage' },
  { id: 'cmlUploadsPage' },
  { id: 'batchFormPage' },
  { id: 'batchPickPage', close: closePick },
  { id: 'creatorPage' },
  { id: 'btConfirmMask' },
  { id: 'btPromptMask' },
  { id: 'btPickerMask' },
  { id: 'btRpMask' },
  { id: 'btBreakMask' },
  { id: 'btEditMask' },
  { id: 'btOutPage', close: closeBooking },
  { id: 'btInPage', close: closeBooking },
  { id: 'btPage', isUnderBar: true },
  { id: 'auxDlMask' },
  { id: 'dwPresetMask' },
  { id: 'dwColorMask' },
  { id: 'ghPage', close: closeGridPage, isUnderBar: true, afterBack: () => exitEditorToHome() },
  { id: 'drawPage', close: closeDrawPage, isUnderBar: true, afterBack: () => exitEditorToHome() },
  {
    id: 'calligraphyDialog',
    close: closeCalligraphyPage,
    isUnderBar: true,
    afterBack: () => exitEditorToHome(),
  },
  { id: 'phPickMask' },
  { id: 'phEditCol', close: closeTools },
  { id: 'photoPage', close: closePhotoPage, isUnderBar: true, afterBack: () => exitEditorToHome() },
  { back: stepTutorialBack },
  { id: 'lgPage', close: backToManualRegion },
  { id: 'mrPage', close: backToManualAlign },
  { id: 'maPage', close: exitManualFlow },
  { id: 'ccAssignMask', close: closeAssignLayer },
  { id: 'colorCheckPage', close: () => closeColourCheck(true) },
  { id: 'readFailPage', back: stepReadFailBack, isUnderBar: true },
  { id: 'checkGridPage', close: leaveCheckGrid },
  { id: 'bpSrcPage', close: closeChartSource, isUnderBar: true },
  { id: 'xhsPickPage', close: closeShareLink, isUnderBar: true },
  { id: 'myDrawingsPage', close: hideMyDrawingsPage },
  { id: 'cmlrMask', isUnderBar: true },
  { id: 'cmlDetailPage', close: closeDetail, isUnderBar: true },
  { id: 'cmlPage', isUnderBar: true, afterBack: leaveLibraryTab },
  { back: cancelCorners },
  { back: stepFullscreenBack },
];
