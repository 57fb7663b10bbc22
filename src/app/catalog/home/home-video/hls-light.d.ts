/** The smaller build of hls.js, without alternative sound tracks, subtitles and copy protection. */
declare module 'hls.js/light' {
  export { default } from 'hls.js';
}
