/** How a package is drawn, on an area of 200 by 200. */
export interface Package {
  /** The outline, which is filled with the colour of the brand. */
  body: string;
  /** Parts behind and in front of the body, in their own colours. */
  behind?: string;
  front?: string;
  /** The outline of a light label, on which the product is drawn. */
  panel?: string;
  /** The centre and size of the drawing of the product. */
  motif: [x: number, y: number, size: number];
  /** The centre and width of the brand's name. Missing if there is no room for it. */
  name?: [x: number, y: number, width: number];
  isNameOnPanel?: boolean;
  /** The height at which the package stands, if that isn't the usual one. */
  floor?: number;
}

const lid = (x: number, y: number, width: number, height: number, colour: string) =>
  `<rect x="${x}" y="${y}" width="${width}" height="${height}" rx="4" fill="${colour}"/>`;
const rect = (x: number, y: number, width: number, height: number, r: number) =>
  `M${x + r} ${y}h${width - 2 * r}q${r} 0 ${r} ${r}v${height - 2 * r}q0 ${r} ${-r} ${r}h${2 * r - width}` +
  `q${-r} 0 ${-r} ${-r}v${2 * r - height}q0 ${-r} ${r} ${-r}z`;
const oval = (x: number, y: number, rx: number, ry = rx) =>
  `M${x - rx} ${y}a${rx} ${ry} 0 1 0 ${2 * rx} 0a${rx} ${ry} 0 1 0 ${-2 * rx} 0z`;
const bottle = (x: number, scale = 1) =>
  `M${x - 10 * scale} 34v${20}c0 ${16} ${-18 * scale} 18 ${-18 * scale} 40v78q0 8 ${8 * scale} 8h${40 * scale}` +
  `q${8 * scale} 0 ${8 * scale} -8v-78c0 -22 ${-18 * scale} -24 ${-18 * scale} -40v-20z`;

export const packages: Record<string, Package> = {
  bag: {
    body: 'M46 24h108l-4 9 5 12c5 40 5 78 0 112l-5 10 4 9H46l4-9-5-10c-5-34-5-72 0-112l5-12z',
    panel: oval(100, 118, 44),
    front: '<path d="M50 33h100M50 167h100" stroke="#fff" stroke-opacity=".45" stroke-width="2"/>',
    motif: [100, 118, 68],
    name: [100, 60, 92],
  },
  box: {
    body: rect(44, 20, 104, 160, 3),
    behind: '<path d="M147 22l14 8v142l-14 8z" fill="#000" opacity=".28"/>',
    panel: oval(96, 118, 42),
    motif: [96, 118, 68],
    name: [96, 50, 88],
  },
  carton: {
    body: 'M58 56l12-26h60l12 26v124H58z',
    behind: '<rect x="70" y="18" width="60" height="14" rx="2" fill="#dfe5ea"/>',
    panel: rect(64, 88, 72, 80, 6),
    front: '<path d="M58 56h84" stroke="#000" stroke-opacity=".18" stroke-width="2"/>',
    motif: [100, 128, 60],
    name: [100, 73, 74],
  },
  tub: {
    body: 'M44 62h112l-12 104q-1 8-9 8H65q-8 0-9-8z',
    front: '<path d="M38 50h124q4 0 4 4v6q0 4-4 4H38q-4 0-4-4v-6q0-4 4-4z" fill="#eef1f4" stroke="#cfd6dc"/>',
    panel: oval(100, 130, 38, 34),
    motif: [100, 130, 56],
    name: [100, 83, 88],
  },
  jar: {
    body: 'M56 50h88q12 8 12 24v92q0 12-12 12H56q-12 0-12-12V74q0-16 12-24z',
    front: lid(52, 26, 96, 24, '#d9b15a') + '<path d="M54 34h92" stroke="#fff" stroke-opacity=".5" stroke-width="3"/>',
    panel: rect(50, 82, 100, 76, 6),
    motif: [100, 130, 52],
    name: [100, 95, 84],
    isNameOnPanel: true,
  },
  can: {
    body: 'M56 34h88v134q-44 14-88 0z',
    behind: '<ellipse cx="100" cy="168" rx="44" ry="10" fill="#9aa4ad"/>',
    front: '<ellipse cx="100" cy="34" rx="44" ry="10" fill="#dfe4e8" stroke="#aab3ba" stroke-width="2"/>',
    panel: oval(100, 118, 34),
    motif: [100, 118, 54],
    name: [100, 66, 76],
  },
  bottle: {
    body: bottle(100),
    front: lid(87, 20, 26, 16, '#e8ecef') + lid(87, 32, 26, 4, '#c3ccd3'),
    panel: rect(72, 98, 56, 70, 2),
    motif: [100, 140, 46],
    name: [100, 109, 50],
    isNameOnPanel: true,
  },
  wine: {
    body: 'M90 22h20v42c0 18 16 18 16 40v68q0 8-8 8H82q-8 0-8-8v-68c0-22 16-22 16-40z',
    front: lid(88, 16, 24, 30, '#b08d3c'),
    panel: rect(74, 108, 52, 56, 1),
    motif: [100, 143, 36],
    name: [100, 118, 46],
    isNameOnPanel: true,
  },
  squeeze: {
    body: 'M74 58h52q14 6 14 24l-6 88q-1 10-10 10H76q-9 0-10-10l-6-88q0-18 14-24z',
    front: '<path d="M92 24h16l4 18H88z" fill="#e8ecef"/>' + lid(78, 42, 44, 16, '#d3dade'),
    panel: oval(100, 130, 28, 34),
    motif: [100, 130, 48],
    name: [100, 84, 62],
  },
  jug: {
    body: 'M64 56h48l30 24q8 6 8 16v72q0 12-12 12H62q-12 0-12-12V74q0-18 14-18z',
    front: lid(64, 30, 42, 26, '#f1f3f5') + '<path d="M122 92q12 6 12 20v26q0 8-8 8-6 0-6-8z" fill="#fff"/>',
    panel: oval(86, 136, 30, 34),
    motif: [86, 136, 50],
    name: [90, 84, 60],
  },
  spray: {
    body: 'M86 62h28v14q20 8 20 30v64q0 10-10 10H76q-10 0-10-10v-64q0-22 20-30z',
    front: '<path d="M74 26h54q8 0 8 8v6h-18v24H84V46H70l-10 18-8-4 12-26q2-8 10-8z" fill="#eef1f4" stroke="#cfd6dc"/>',
    panel: oval(100, 138, 27, 30),
    motif: [100, 138, 46],
    name: [100, 97, 54],
  },
  pump: {
    body: rect(62, 74, 76, 106, 14),
    front: '<path d="M94 44h12v30H94zM66 34h40q6 0 6 6v6H88l-22-2z" fill="#e3e8ec"/>' + lid(80, 62, 40, 14, '#d3dade'),
    panel: oval(100, 138, 30, 30),
    motif: [100, 138, 48],
    name: [100, 94, 60],
  },
  wrap: {
    body: 'M14 56l8 6h156l8-6v88l-8-6H22l-8 6z',
    panel: oval(144, 100, 30),
    motif: [144, 100, 50],
    name: [68, 100, 80],
    floor: 148,
  },
  tray: {
    body: rect(22, 44, 156, 112, 12),
    panel: rect(32, 54, 136, 92, 8),
    motif: [100, 100, 88],
    floor: 162,
  },
  punnet: {
    body: 'M26 92h148l-12 66q-1 8-10 8H48q-9 0-10-8z',
    behind: '<path d="M36 92h128" stroke="#c9d3da" stroke-width="2"/>',
    motif: [100, 84, 70],
    name: [100, 132, 90],
  },
  eggs: {
    body: 'M20 104h160l-8 50q-2 10-12 10H40q-10 0-12-10z',
    motif: [100, 86, 46],
    name: [100, 136, 100],
  },
  six: {
    body: [46, 100, 154].map(x => bottle(x, 0.86)).join(''),
    front:
      [46, 100, 154].map(x => lid(x - 11, 22, 22, 14, '#e8ecef')).join('') +
      '<path d="M18 112h164v44H18z" fill="#fff" opacity=".94"/>',
    motif: [152, 134, 38],
    name: [80, 134, 100],
    isNameOnPanel: true,
  },
};
