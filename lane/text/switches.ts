import { kill, numberIfSet } from '../core/switch-forms.ts';

/** Finding and reading printed text. */
export const TEXT_SWITCHES = {
  /** The detector's short side; undefined lets a strip choose. */
  PP_DET_H: (text: string | undefined) => (text === undefined ? undefined : numberIfSet(736)(text)),
  PP_STRIP_ADAPT: kill,
  PP_WIN: kill,
  TITLE_VISION: kill,
};
