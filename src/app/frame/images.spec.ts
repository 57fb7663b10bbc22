import { imageBase } from './images';

it.each([
  ['https://zentaro', 'https://zentaro/'],
  ['http://zentaro:8080', 'http://zentaro:8080/'],
  ['https://shop.zentaro.example', `${location.origin}/global/mobile/`],
])('on %s pictures come from %s', (page, base) => expect(imageBase(new URL(page))).toBe(base));
