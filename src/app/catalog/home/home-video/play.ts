import { insist } from '../../../frame/later';

const HLS = 'application/vnd.apple.mpegurl';

/** The shops' video server has each video in several forms; this is the one that browsers play. */
const streamOf = (url: string): string => url.replace(/(\.isml?\/manifest)(\(.*\))?(?=$|\?)/i, '$1(format=m3u8-aapl)');

/** Gives the element that video; the answered function takes it away again. Whoever can't play it by itself is helped. */
export async function attach(element: HTMLVideoElement, url: string, failed: () => void): Promise<() => void> {
  const source = streamOf(url);
  const isStream = /m3u8/i.test(source);
  if (!isStream || element.canPlayType(HLS)) {
    element.src = source;
    return () => {
      element.removeAttribute('src');
      element.load();
    };
  }
  const { default: Hls } = await insist(() => import('hls.js/light'));
  const player = new Hls({ capLevelToPlayerSize: true });
  player.on(Hls.Events.ERROR, (_, { fatal }) => fatal && failed());
  player.loadSource(source);
  player.attachMedia(element);
  return () => player.destroy();
}
