/*
 * Drives the running app through its pages and checks what ends up in the phone's file store. One
 * app is opened here and shared by the tests, and its modules are loaded through its page, so that
 * a test can set and read the state behind the buttons. The helper phone asks the store directly,
 * and letFail names the operations that it is to refuse. Before each test the store is emptied and
 * the guide opened on a small pattern. The last test opens a second app that has no phone.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { afterDrawing } from '../shell/pace.ts';
import { eventually, inPage, openApp } from '../shell/testing.ts';

const app = await openApp('drawings');
const { find, press, load } = inPage(app);
const findAll = (selector: string) => [...app.document.querySelectorAll<HTMLElement>(selector)];
const { editor } = await load<typeof import('../canvas/state.ts')>('/app/canvas/state.ts');
const { services } = await load<typeof import('../shell/services.ts')>('/app/shell/services.ts');
const store = await load<typeof import('./store.ts')>('/app/drawings/store.ts');
const { saveDrawing } = await load<typeof import('./save.ts')>('/app/drawings/save.ts');
const { restoreDrawing } = await load<typeof import('./restore.ts')>('/app/drawings/restore.ts');
const { beadingRun } = await load<typeof import('../canvas/beading-run.ts')>('/app/canvas/beading-run.ts');
const guide = await load<typeof import('../beading/session.ts')>('/app/beading/session.ts');

/**
 * A real alert would hold the page until somebody closes it. The spy also keeps the text for told.
 */
const alert = vi.spyOn(app, 'alert').mockImplementation(() => {});

/**
 * Goes round the app's own code, so that a check sees what is stored and not what the app
 * remembers. The parameters travel as a JSON list, in the order of the bridge's own.
 */
async function phone(operation: string, ...parameters: string[]) {
  const reply = await fetch(`/api/phone/drawings/${operation}`, {
    method: 'POST',
    body: JSON.stringify(parameters),
  });
  return reply.json();
}
/**
 * Without arguments it sends an empty list, which ends the failures asked for earlier.
 */
const letFail = (...failing: string[]) =>
  fetch('/api/phone/drawings/settings', { method: 'PATCH', body: JSON.stringify({ failing }) });

const RED = { name: 'R', hex: '#FF0000' };
const BLUE = { name: 'B', hex: '#0000FF' };

function openGuide(): void {
  editor.currentPixelData = {
    pixelColors: [
      [RED, RED, BLUE],
      [RED, null, BLUE],
    ],
    colorMap: new Map([[RED.hex, { ...RED, count: 3 }]]),
    cols: 3,
    rows: 2,
    cellSize: 14,
  };
  const canvas = find<HTMLCanvasElement>('#pixelCanvas');
  // Three columns and two rows of 14 pixels each make 42 by 28, in step with the pattern's
  // cellSize.
  canvas.width = 42;
  canvas.height = 28;
  services.openBeadingPage?.({ boardSize: 52, anchorPos: 'tl' });
}

/**
 * The save is over when the second press returns, so callers read the message and
 * beadingRun.drawingTs without waiting.
 */
function saveFromGuide(): void {
  press('#bdMoreBtn');
  press('#bdSheetMore .row:nth-child(2)');
}

/** What the user was told last. */
function told(): string {
  // An alert wins over a toast, whichever came later. That works because the alerts are forgotten
  // before each test.
  const toast = findAll('.toast').at(-1)?.textContent ?? '';
  return alert.mock.lastCall?.[0] ?? toast;
}

beforeEach(async () => {
  // Comes first: failures left by the test before would also hit the listing and deleting below.
  await letFail();
  for (const { name, path } of (await phone('listDrawings')).list) {
    await phone('deleteDrawing', path);
    // Metadata is a file of its own, named after the drawing's time, and has to be deleted
    // separately.
    await phone('deleteMeta', `meta_${store.drawingTs(name)}.json`);
  }
  for (const toast of findAll('.toast')) toast.remove();
  alert.mockClear();
  openGuide();
});

const ACTS = {
  'saving progress': saveFromGuide,
  'saving progress over damaged metadata': async () => {
    // The text breaks off inside a key and can't be parsed. Saving progress still works, since
    // beading-save.ts keeps the session's metadata from the first save and doesn't read the file
    // again.
    await phone('saveMeta', `meta_${beadingRun.drawingTs}.json`, '{"mode":"perler","pixelDa');
    saveFromGuide();
  },
  'saving the canvas': () => void saveDrawing(),
  deleting: () => store.deleteDrawing(store.drawingName(beadingRun.drawingTs ?? '')),
};

// A drawing with a minute of beading is there, then something fails: what is said, how many drawings are left,
// and how many seconds does the first one know of?
test.each<[act: keyof typeof ACTS, failing: string[], said: string, drawings: number, seconds: number]>([
  ['saving progress', [], '✅ 拼豆进度已更新', 1, 90],
  ['saving progress', ['loadMeta'], '✅ 拼豆进度已更新', 1, 90],
  ['saving progress', ['saveMeta'], '进度保存失败', 1, 60],
  ['saving progress over damaged metadata', [], '✅ 拼豆进度已更新', 1, 90],
  ['saving the canvas', [], '✅ 已保存到我的图纸', 2, 60],
  ['saving the canvas', ['saveThumb'], '✅ 已保存到我的图纸', 2, 60],
  ['saving the canvas', ['saveMeta'], '保存出错: saveMeta was told to fail', 2, 60],
  ['saving the canvas', ['saveDrawing'], '保存失败: saveDrawing was told to fail', 1, 60],
  ['deleting', ['deleteDrawing'], '删除失败: deleteDrawing was told to fail', 1, 60],
  ['deleting', ['listDrawings'], '✅ 已保存，图纸标记为「拼豆中」', 1, 60],
])(
  '%s with %j failing loses nothing, and the next save is whole',
  async (act, failing, said, drawings, seconds) => {
    // The seconds tell the saves apart: 60 is saved before the failure, 90 is on the clock during
    // it, 120 goes into the save after it. A first drawing that still says 60 was left as it was,
    // one that says 90 took the save in.
    const { timer } = guide.guideState;
    timer.seconds = 60;
    saveFromGuide();
    const ts = beadingRun.drawingTs;
    const kept = async () => JSON.parse((await phone('loadMeta', `meta_${ts}.json`)).data);

    timer.seconds = 90;
    await letFail(...failing);
    // An act that says nothing leaves the toast of the first save as the last one, which is what
    // the final row expects.
    await ACTS[act]();
    expect(told()).toBe(said);
    // The store must answer again before it is counted, as listDrawings may itself be among the
    // failing.
    await letFail();
    expect((await phone('listDrawings')).list).toHaveLength(drawings);
    expect((await kept()).progress.timerSec).toBe(seconds);

    timer.seconds = 120;
    saveFromGuide();
    expect((await phone('listDrawings')).list).toHaveLength(drawings);
    expect(await kept()).toMatchObject({
      progress: { timerSec: 120 },
      boardSize: 52,
      pixelData: {
        gridW: 3,
        pixelColors: [
          [RED, RED, BLUE],
          [RED, null, BLUE],
        ],
      },
    });
  },
);

test('a first save that fails half way is mended by the next, in the same drawing', async () => {
  // The picture is stored before the metadata, so drawingTs is already set when this fails. The
  // second save therefore adds no picture, and the list holds one drawing.
  await letFail('saveMeta');
  saveFromGuide();
  expect(told()).toBe('进度保存失败');
  await letFail();
  saveFromGuide();
  const { list } = await phone('listDrawings');
  expect(list).toHaveLength(1);
  expect(store.restoreDrawingMeta(beadingRun.drawingTs ?? '')?.pixelData?.cols).toBe(3);
});

test('a beading left in the mirror opens from its card as it was left, and goes on in its drawing', async () => {
  press('#bdBack');
  expect((await phone('listDrawings')).list).toEqual([]); // nothing was beaded
  openGuide();
  press('#bdMirrorBtn');
  guide.guideState.mark.set.add(0);
  app.__appHandleBack?.();
  // With the pattern and the remembered progress gone, what the card opens has to come from the
  // store.
  Object.assign(editor, { currentPixelData: null });
  beadingRun.progress.clear(); // as when the app begins
  services.showMyDrawingsPage?.();
  await eventually(() => expect(findAll('#myDrawingsPageGrid .badge')).toHaveLength(1));
  const opened = vi.spyOn(services, 'openBeadingPage');
  // The second press comes while the first is still opening the drawing and must not open the
  // guide twice.
  for (const _impatient of [1, 2]) press('#myDrawingsPageGrid .work');
  await eventually(() => expect(find('#bdPage').className).toContain('active'));
  // Waits until the page has been drawn, so that a late second opening would be counted too.
  await new Promise((resolve) => afterDrawing(() => resolve(null)));
  expect(opened).toHaveBeenCalledOnce();

  // The first row is red, red, blue, so its mirror image begins with blue. The editor's own
  // pattern, checked below, stays unturned.
  expect(guide.guideState.hexGrid[0]).toEqual([BLUE.hex, RED.hex, RED.hex]);
  expect([guide.guideState.mirrored, [...guide.guideState.mark.set], guide.guideState.board]).toEqual([
    true,
    [0],
    52,
  ]);
  expect(editor.currentPixelData?.pixelColors[0][0]).toEqual(RED);
  saveFromGuide();
  expect((await phone('listDrawings')).list).toHaveLength(1);
});

test('ticks that a full phone refused to save are there when their drawing is opened again', async () => {
  saveFromGuide();
  await letFail('saveMeta');
  guide.guideState.mark.set.add(0);
  // Leaving with ticks that couldn't be saved asks first; the answer here is to leave all the
  // same.
  vi.spyOn(app, 'confirm').mockReturnValueOnce(true);
  press('#bdBack');
  await letFail();
  await restoreDrawing(store.drawingName(beadingRun.drawingTs ?? ''));
  expect(find('#bdPage').className).toContain('active');
  expect([...guide.guideState.mark.set]).toEqual([0]);
});

test('a picture opened from the My tab comes up on the home tab, where the canvas is', async () => {
  saveDrawing();
  const { list } = await phone('listDrawings');
  // Without metadata only the picture is left, so it opens with no pattern and counts as not yet
  // begun.
  await phone('deleteMeta', `meta_${store.drawingTs(list[0].name)}.json`);
  press('#bdBack');
  press('[data-tab=my]');
  services.showMyDrawingsPage?.();
  await eventually(() => expect(find('#myDrawingsPageGrid .badge').textContent).toBe('待拼'));
  await eventually(() =>
    expect(find('#myDrawingsPageGrid b').textContent).toMatch(/^\d{4}-\d\d-\d\d \d\d:\d\d$/),
  );
  press('#myDrawingsPageGrid .work');
  await eventually(() => expect(app.document.body.className).toContain('has-canvas'));
  expect(app.document.body.className).toContain('home-tab');
  // A canvas on a hidden tab would have a width of 0.
  expect([editor.currentPixelData, find('#pixelCanvas').clientWidth > 0]).toEqual([null, true]);
  expect(find('#colorList').textContent).toBe('上传图片后显示颜色清单'); // not those of the last pattern
});

test('the page shows, finds and deletes drawings; the strip shows the latest three', async () => {
  for (let save = 0; save < 2; save++) {
    // Opened anew each time, or the second save would go into the first drawing. Two rounds of one
    // guide save and one canvas save make four drawings, two of them in beading.
    openGuide();
    saveFromGuide();
    saveDrawing();
  }
  press('#bdBack');
  services.showMyDrawingsPage?.();
  const cards = () => findAll('#myDrawingsPageGrid .work').length;
  await eventually(() => expect(cards()).toBe(4));
  expect(['Done', 'Doing', 'Todo', 'All'].map((id) => find(`#mdpSt${id}`).textContent)).toEqual([
    '0',
    '2',
    '2',
    '4',
  ]);
  expect([findAll('#myDrawingsGrid .work').length, find('#myDrawingsMoreBtn').hidden]).toEqual([3, false]);
  press('[data-s=doing]');
  expect(cards()).toBe(2);
  press('#myDrawingsPageGrid .remove');
  expect(cards()).toBe(1); // at once, however many are still to be read anew
  // Three drawings are left, which all fit into the strip.
  await eventually(() => expect(find('#myDrawingsMoreBtn').hidden).toBe(true));
  press('[data-m=image]');
  expect(find('#myDrawingsPageGrid').textContent).toContain('这个筛选下还没有图纸');
});

test('thumbnails keep the shape, are never larger than the picture, and stand on white', async () => {
  const sizes = [];
  for (const [width, height] of [
    [400, 100],
    [120, 80],
  ]) {
    const canvas = document.createElement('canvas');
    Object.assign(canvas, { width, height });
    const thumb = new Image();
    thumb.src = store.thumbnailOf(canvas);
    await thumb.decode();
    const context = canvas.getContext('2d') as CanvasRenderingContext2D;
    // The canvas was never painted, so a red value of 255 in its corner can only come from the
    // thumbnail's white ground. A transparent thumbnail would leave 0.
    context.drawImage(thumb, 0, 0);
    sizes.push([thumb.width, thumb.height, context.getImageData(0, 0, 1, 1).data[0]]);
  }
  expect(sizes).toEqual([
    [200, 50, 255],
    [120, 80, 255],
  ]);
});

test('without a phone, drawings lie in the browser: a full one says so, and entries of older forms open', async () => {
  const older = { pixelColors: [[RED, BLUE]], colorMap: {}, gridW: 2, gridH: 1 };
  localStorage.setItem('perler_drawings_index', JSON.stringify([older]));
  const page = await openApp('none');
  const { find, press, load } = inPage(page);
  const { saveDrawing } = await load<typeof import('./save.ts')>('/app/drawings/save.ts');
  const { loadSavedDrawings } = await load<typeof store>('/app/drawings/store.ts');
  const canvas = find<HTMLCanvasElement>('#pixelCanvas');
  canvas.width = canvas.height = 20;

  const alertThere = vi.spyOn(page, 'alert').mockImplementation(() => {});
  // Replaced on the prototype of that page's own window: a setItem assigned to localStorage itself
  // would be stored as an entry.
  const setItem = vi.spyOn(page.Storage.prototype, 'setItem').mockImplementation(() => {
    throw new Error('full');
  });
  expect(saveDrawing()).toBeNull();
  expect(alertThere).toHaveBeenCalledWith('保存出错: 浏览器存储空间不足');
  setItem.mockRestore();
  const name = saveDrawing();
  expect(loadSavedDrawings().map((drawing) => drawing.name)).toEqual([name, 'older_1']);

  const { restoreDrawing } = await load<typeof import('./restore.ts')>('/app/drawings/restore.ts');
  await restoreDrawing('older_1');
  // The old entry names no cell size, so the 14 is the fallback in meta.ts.
  expect(find('#statSize').textContent).toBe('2×1 (14px)');
  saveDrawing();
  press('#myDrawingsMoreBtn');
  await eventually(() => expect(find('#myDrawingsPageGrid').textContent).toContain('2×1'));
});
