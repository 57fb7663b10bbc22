import type { Point, Size } from '../../view-360/placing';

/** Returns the size of a picture that is scaled to fit into a frame. The size is 0 until the picture is loaded. */
export function fitIntoFrame(picture: Size, frame: Size): Size {
  if (!picture.width) return { width: 0, height: 0 };
  const scale = Math.min(frame.width / picture.width, frame.height / picture.height);
  return { width: picture.width * scale, height: picture.height * scale };
}

/** Limits how far an enlarged picture is moved, so that no gap appears at the frame's edge. */
export function limitOffset(wanted: Point, picture: Size, frame: Size, factor: number): Point {
  const limit = (value: number, size: number, room: number) => {
    const most = Math.max(0, (size * factor - room) / 2 / factor);
    return Math.max(-most, Math.min(most, value));
  };
  return {
    x: limit(wanted.x, picture.width, frame.width),
    y: limit(wanted.y, picture.height, frame.height),
  };
}
