/*
 * Brings in the community's styles and lists the functions that set up its pages. Importing it
 * attaches no handlers by itself; that happens when the functions in the list are called.
 */
import './list/list.css';
import './detail/detail.css';
import './report/report.css';
import './publish/creator.css';
import './publish/pick.css';
import './publish/form.css';
import './publish/uploads.css';
import { CONTACT } from '../shell/cloud.ts';
import { startDetail } from './detail/detail.ts';
import { startList } from './list/list.ts';
import { startCreator } from './publish/creator.ts';
import { openForm, startForm } from './publish/form.ts';
import { startPick } from './publish/pick.ts';
import { startUploads } from './publish/uploads.ts';
import { startReport } from './report/report.ts';

/** Texts of the pages that name whom to write to. */
function showContact(): void {
  for (const place of document.querySelectorAll('[data-contact]')) place.textContent = CONTACT;
}

/**
 * `openForm` is handed to the pick page here because form.ts already imports pick.ts, and an
 * import back would close a circle.
 */
export const COMMUNITY = [
  showContact,
  startList,
  startDetail,
  startReport,
  startCreator,
  () => startPick(openForm),
  startForm,
  startUploads,
];
