/** The steps of a recognition as the user sees them, with the stages that the recogniser reports for each. */
export const STEPS: readonly { name: string; stages: readonly string[] }[] = [
  { name: '加载识别引擎', stages: ['locate', 'prep', 'lane:prep', 'lane:pixels'] },
  {
    name: '定位网格',
    stages: ['lane:locate', 'lane:rulerGeo', 'lane:titleMeta', 'lane:ruler', 'lane:candidates'],
  },
  { name: '读取图例', stages: ['legend', 'lane:legend', 'legend:cloud'] },
  { name: '校验几何', stages: ['lane:refine', 'lane:cellCache'] },
  { name: '逐格读码', stages: ['read', 'lane:done', 'fallback'] },
];

export const stepOf = (stage: string): number => STEPS.findIndex(({ stages }) => stages.includes(stage));

const UPLOADED_AT = 28;
const NEVER_BEYOND = 92;

/** How far the bar stands, in per cent, and whether the picture is taken to be still on its way. */
interface BarState {
  percent: number;
  isUploading: boolean;
}

export const BAR_START: BarState = { percent: 2, isUploading: true };

/** The bar half a second later. Nobody knows how long a chart takes, so it slows down and only the result fills it. */
export function advanceBar({ percent, isUploading }: BarState): BarState {
  const stillUploading = isUploading && percent < UPLOADED_AT;
  const growth = stillUploading ? 30 * 0.18 : (NEVER_BEYOND - percent) * 0.022;
  return { percent: Math.min(NEVER_BEYOND, percent + growth), isUploading: stillUploading };
}

/** While cells are counted, the bar goes with their number. */
export const barAtCells = ({ percent }: BarState, done: number, total: number): BarState => ({
  percent: Math.max(percent, UPLOADED_AT + ((NEVER_BEYOND - UPLOADED_AT) * done) / total),
  isUploading: false,
});
