import { TestBed } from '@angular/core/testing';
import { LocalStorage } from './local-storage';

it.each([
  ['true', true],
  ['{"a":[1]}', { a: [1] }],
  ['Old Town', 'Old Town'],
])('reads %s as what it stands for', (text, value) => {
  const storage = TestBed.inject(LocalStorage);
  storage.setItem('key', text);
  expect(storage.getItem('key')).toEqual(value);
  localStorage.removeItem('key');
  expect(storage.getItem('key')).toBeNull();
});
