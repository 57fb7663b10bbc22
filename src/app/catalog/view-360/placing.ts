export interface Size {
  width: number;
  height: number;
}

export interface Point {
  x: number;
  y: number;
}

export interface Placed extends Size, Point {
  /**
   * How far the picture was moved from the centre, as a fraction of its size. So it stays valid when the size changes.
   */
  pan: Point;
}

/**
 * Calculates where to draw a picture. It is centred on the canvas, and then moved by `pan`, in fractions of its size,
 * and by `finger`, in pixels.
 */
export function placePicture(
  canvas: Size,
  picture: Size,
  { fitmode, zoom, panInBounds }: { fitmode: string; zoom: number; panInBounds: boolean },
  pan: Point,
  finger: Point = { x: 0, y: 0 },
): Placed {
  const [across, down] = [canvas.width / picture.width, canvas.height / picture.height];
  const scale = zoom * (fitmode === 'left-right' ? across : fitmode === 'fit' ? Math.min(across, down) : down);
  const [width, height] = [picture.width * scale, picture.height * scale];
  const limitedOffset = (size: number, room: number, share: number, pixels: number) => {
    const most = panInBounds ? Math.max(0, (size - room) / 2) : Infinity;
    return Math.max(-most, Math.min(most, share * size + pixels));
  };
  const x = limitedOffset(width, canvas.width, pan.x, finger.x);
  const y = limitedOffset(height, canvas.height, pan.y, finger.y);
  return {
    x: (canvas.width - width) / 2 + x,
    y: (canvas.height - height) / 2 + y,
    width,
    height,
    pan: { x: x / width, y: y / height },
  };
}
