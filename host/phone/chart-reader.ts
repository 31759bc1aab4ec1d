/** Sends a picture to the recognition engine and hears how far it is. Never rejects: every request has one answer. */
export async function readChart(uri: string, onProgress: (event: object) => void): Promise<object> {
  try {
    const picture = await (await fetch(uri)).blob();
    const reply = await fetch('/api/recognise?progress', { method: 'POST', body: picture });
    let answer: object | undefined;
    for await (const line of linesOf(reply)) {
      const report = JSON.parse(line);
      if (report.progress) onProgress(report.progress);
      answer = report.answer ?? answer;
    }
    return answer ?? { ok: false, reason: '识别服务没有回答' };
  } catch (error) {
    console.warn('[recognise]', error);
    return { ok: false, reason: '识别服务连接失败' };
  }
}

async function* linesOf(reply: Response): AsyncGenerator<string> {
  const reader = reply.body?.pipeThrough(new TextDecoderStream()).getReader();
  let rest = '';
  for (let chunk = await reader?.read(); chunk && !chunk.done; chunk = await reader?.read()) {
    const lines = (rest + chunk.value).split('\n');
    rest = lines.pop() ?? '';
    yield* lines;
  }
  if (rest) yield rest;
}
