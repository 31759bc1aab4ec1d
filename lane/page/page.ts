/** One native receiver. */
interface MessageHandler {
  post(record: object): void;
}

type MessageHandlers = Partial<Record<string, MessageHandler>>;

/** What a phone's native side can read for the engine. */
export type ReaderKind = 'Read' | 'Det' | 'Vision' | 'Lines' | 'Color';

/** The native side answers each request by its number. */
type Resolvers = Partial<Record<`__tsLane${ReaderKind}Resolve`, (id: number, payload: unknown) => void>>;

/** What the lane finds on its page, and what it puts there for the phone's native side. */
export interface LanePage extends Resolvers {
  /** Where the native side puts its receivers, before any run. */
  messageHandlers?: MessageHandlers;
  /** The other form that a shell can offer: every message as text through one operation. */
  TsLaneHost?: { kinds?(): string; post(kind: string, text: string): void };
  TsLanePrepare?: LanePrepare;
}

/** How the native side asks for a chart to be read: see `run.ts`. */
export interface LanePrepare {
  run(options: RunOptions): Promise<void>;
  resetSessions(): void;
}

/** The working picture, which the native side has written as R, G, B, A bytes, and how to read it. */
export interface RunOptions {
  url: string;
  w: number;
  h: number;
  /** Working size over the size of the picture that a person chose. */
  scale?: number;
  /** Only false asks for the cells too. */
  prepareOnly?: boolean;
  analysisResized?: boolean;
  optimizePpRequests?: boolean;
  readAllOpposingRails?: boolean;
  jsChipCrops?: boolean;
}

export const handlerOf = (page: LanePage, kind: string): MessageHandler | undefined =>
  page.messageHandlers?.[kind];

/** Shells that take texts get a receiver for each kind of message that they name. */
export function installTextHandlers(page: LanePage): void {
  const shell = page.TsLaneHost;
  if (page.messageHandlers || !shell) return;
  const post = (kind: string) => (record: object) => {
    try {
      shell.post(kind, JSON.stringify(record));
    } catch (error) {
      console.error(`[TsLane] 桥投递失败 ${kind}`, messageOf(error));
    }
  };
  const kinds = kindsOf(shell).map((kind) => kind.trim());
  page.messageHandlers = Object.fromEntries(
    kinds.filter(Boolean).map((kind) => [kind, { post: post(kind) }]),
  );
}

function kindsOf(shell: NonNullable<LanePage['TsLaneHost']>): string[] {
  const usual = 'TsLanePrepared,TsLaneStage';
  try {
    return (shell.kinds?.() ?? usual).split(',');
  } catch {
    return usual.split(',');
  }
}

export const messageOf = (error: unknown): string => (error instanceof Error ? error.message : String(error));
