export interface Size {
  width: number;
  height: number;
}

export interface Point {
  x: number;
  y: number;
}

export interface Placed extends Size, Point {
  /** How far it has been moved from the middle, as a share of its size: so it holds in any size. */
  pan: Point;
}

/** Where a picture is drawn: enlarged about its middle, moved by shares of its size and by a finger's pixels. */
export function place(
  canvas: Size,
  picture: Size,
  { fitmode, zoom, panInBounds }: { fitmode: string; zoom: number; panInBounds: boolean },
  pan: Point,
  finger: Point = { x: 0, y: 0 },
): Placed {
  const [across, down] = [canvas.width / picture.width, canvas.height / picture.height];
  const scale = zoom * (fitmode === 'left-right' ? across : fitmode === 'fit' ? Math.min(across, down) : down);
  const [width, height] = [picture.width * scale, picture.height * scale];
  const moved = (size: number, room: number, share: number, pixels: number) => {
    const most = panInBounds ? Math.max(0, (size - room) / 2) : Infinity;
    return Math.max(-most, Math.min(most, share * size + pixels));
  };
  const x = moved(width, canvas.width, pan.x, finger.x);
  const y = moved(height, canvas.height, pan.y, finger.y);
  return {
    x: (canvas.width - width) / 2 + x,
    y: (canvas.height - height) / 2 + y,
    width,
    height,
    pan: { x: x / width, y: y / height },
  };
}
