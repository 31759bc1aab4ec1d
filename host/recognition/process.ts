import { createEngine } from '../../lane/engine.ts';
import { uploadHost } from '../../lane/node/host.ts';
import type { Job, Order, Report } from './recognition.ts';
import { type Answer, failure, judge, stamped } from './verdict.ts';

const report = (message: Report) => process.send?.(message);
let isGivenUp = false;
const engine = createEngine({
  ...uploadHost,
  progress(progress) {
    if (isGivenUp) throw new Error('nobody waits for this chart');
    report({ progress });
  },
});

// The first chart shall not wait for the models; what goes wrong here is told to whoever asks.
engine.getSessions().catch(() => {});

async function answer({ file, geometry, legend }: Job): Promise<Answer> {
  try {
    await engine.getSessions();
  } catch (error) {
    return failure('识别引擎无法启动', error);
  }
  try {
    if (legend) return stamped(await engine.recognizeLegendOnly(file, legend.lattice, legend.box));
    return judge(await engine.recognizeOpenly(file, geometry));
  } catch (error) {
    // The engine's own words help nobody who holds a phone.
    if (!isGivenUp) console.error('[recognise]', error);
    return failure('图片无法读取，请换一张 PNG 或 JPEG 图片');
  }
}

process.on('message', async (order: Order) => {
  isGivenUp = order === 'give up';
  if (order !== 'give up') report({ answer: await answer(order) });
});
