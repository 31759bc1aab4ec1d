const MOST_LINES = 40;
const LONGEST = 2000;
const TOLD = 30;

/** Keeps the lines that say why a chart was given up, for the failure that a phone reports; all others would flood it. */
export function createLaneLog() {
  const lines: string[] = [];
  return {
    write(line: string): void {
      if (line.includes('[VOZAZO]') || line.includes('null@')) {
        lines.push(line.slice(0, LONGEST));
        if (lines.length > MOST_LINES) lines.shift();
      }
      console.error(line);
    },
    clear(): void {
      lines.length = 0;
    },
    /** What a failure's message ends with. */
    tail(stageMs: Record<string, number>): string {
      const gates = lines.length ? `｜闸口: ${lines.slice(-TOLD).join(' ┃ ')}` : '';
      return Object.keys(stageMs).length ? `${gates}｜分段ms: ${JSON.stringify(stageMs)}` : gates;
    },
  };
}

export type LaneLog = ReturnType<typeof createLaneLog>;
