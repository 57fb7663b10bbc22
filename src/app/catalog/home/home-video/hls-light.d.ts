/** The player without second sound tracks, subtitles and locks. */
declare module 'hls.js/light' {
  export { default } from 'hls.js';
}
