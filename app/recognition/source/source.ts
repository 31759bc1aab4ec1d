import { albumPickAsFile } from '../../shell/album-picker.ts';
import { assign } from '../../shell/assign.ts';
import { byId, onPress } from '../../shell/dom.ts';
import { closeLayer, openLayer } from '../../shell/layers.ts';
import { services } from '../../shell/services.ts';
import { loadCommunityGrid } from '../apply.ts';
import { readsOnDevice } from '../bridge.ts';
import { useChart } from '../colour-check/thumbnails.ts';
import { forgetChart, isTrainingRefused, refuseTraining } from '../feedback/feedback.ts';
import { pickChart } from '../flow.ts';
import { startManualAlignFromFile } from '../manual/flow.ts';
import { resetRecognition } from '../session.ts';
import { openShareLink } from '../share-link/share-link.ts';

const card = (source: string) => document.querySelector<HTMLElement>(`#bpSrcPage [data-source=${source}]`);

/** Offers the ways to bring in a bead chart. */
function openChartSource({ afterFailure } = { afterFailure: false }): void {
  byId('bpSrcPhotoTip', HTMLElement).hidden = !afterFailure;
  byId('bpSrcAutoSub', HTMLElement).textContent = readsOnDevice() ? '本机 AI 读格+色号' : '云端 AI 读格+色号';
  openLayer('bpSrcPage');
}

export function closeChartSource(): void {
  closeLayer('bpSrcPage');
}

const SOURCES: Record<string, () => void> = {
  auto: () => {
    if (window.RecognizeBridge?.isReady?.()) pickChart();
    else alert('云端识别尚未配置\n请先部署 appGateway 云函数并开通 HTTP 访问服务');
  },
  local: () => {
    albumPickAsFile((file, uri) => {
      if (file) void startManualAlignFromFile(file, uri);
    });
  },
  mine: () => services.showMyDrawingsPage?.(),
  xhs: openShareLink,
};

export function startChartSource(): void {
  assign(services, { loadCommunityGrid, isTrainingRefused, refuseTraining });
  services.openChartSource = openChartSource;
  services.resetRecognition = () => {
    resetRecognition();
    forgetChart();
    useChart(null, () => {});
  };
  onPress('bpSrcBack', closeChartSource);
  // The home screen opens the photo page for it.
  onPress('photoUploadPanel', closeChartSource);
  for (const [source, choose] of Object.entries(SOURCES)) {
    card(source)?.addEventListener('click', () => {
      closeChartSource();
      choose();
    });
  }
  card('douyin')?.addEventListener('click', () =>
    alert('抖音提取：敬请期待\n请先保存图片到相册，再用「本地上传」'),
  );
}
