import { loadWithRetries } from '../../../frame/later';

const HLS = 'application/vnd.apple.mpegurl';

/**
 * The retailers' video server offers each video in several formats. Returns the URL of the one that `attachVideo` can
 * play. URLs of other servers stay as they are.
 */
const playableUrl = (url: string): string =>
  url.replace(/(\.isml?\/manifest)(\(.*\))?(?=$|\?)/i, '$1(format=m3u8-aapl)');

/**
 * Loads the video into the element, and returns a function that removes it again. Browsers that can't play a stream by
 * themselves get the player hls.js.
 */
export async function attachVideo(element: HTMLVideoElement, url: string, failed: () => void): Promise<() => void> {
  const source = playableUrl(url);
  const isStream = /m3u8/i.test(source);
  if (!isStream || element.canPlayType(HLS)) {
    element.src = source;
    return () => {
      element.removeAttribute('src');
      element.load();
    };
  }
  const { default: Hls } = await loadWithRetries(() => import('hls.js/light'));
  const player = new Hls({ capLevelToPlayerSize: true });
  player.on(Hls.Events.ERROR, (_, { fatal }) => fatal && failed());
  player.loadSource(source);
  player.attachMedia(element);
  return () => player.destroy();
}
