import { createHash } from 'node:crypto';
import type { EngineHost } from '../../lane/core/host.ts';
import type { FloatTensor, ModelSession } from '../../lane/core/sessions.ts';
import type { PixelImage } from '../../lane/image/types.ts';
import { nodeHost } from '../../lane/node/host.ts';

export type Switches = Record<string, string>;

/** What was said after a bench's name: plain words, and engine switches such as "TOP_RULER_TRIM=0" among them. */
export function wordsAndSwitches(said: readonly string[]): { words: string[]; switches: Switches } {
  const isSwitch = (word: string) => word.includes('=');
  return {
    words: said.filter((word) => !isSwitch(word)),
    switches: Object.fromEntries(said.filter(isSwitch).map((word) => word.split('='))),
  };
}

/** An engine's host whose decoders answer the drawn picture that is set here, whatever file they are given. */
export function drawnHost(switches: Switches) {
  const drawn: { picture: PixelImage } = { picture: { rgb: new Uint8Array(), w: 0, h: 0 } };
  const decode = () => drawn.picture;
  const decoders = { png: decode, jpeg: decode, libvips: async () => null };
  return { drawn, host: { ...nodeHost, decoders, env: { ...nodeHost.env, ...switches } } };
}

type Answer = Record<string, FloatTensor>;

/** Opens models that remember their answers until `forget`: a chart that is read many times costs them little more than once. */
export function rememberingModels({ openModel }: Pick<EngineHost, 'openModel'>) {
  const answers = new Map<string, Promise<Answer>>();
  const remembering = (path: string, model: ModelSession): ModelSession => ({
    ...model,
    run(inputs) {
      const hash = createHash('sha1').update(path);
      for (const { data, dims } of Object.values(inputs)) hash.update(dims.join()).update(data);
      const key = hash.digest('base64');
      const answer = answers.get(key) ?? model.run(inputs);
      answers.set(key, answer);
      return answer;
    },
  });
  const open: EngineHost['openModel'] = async (path, options) =>
    remembering(path, await openModel(path, options));
  return { openModel: open, forget: () => answers.clear() };
}
