import { Component } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { Events } from '../events';
import { videoUrl } from './iframe';
import { MainContent } from './main-content';

@Component({ imports: [MainContent], template: '<main mainContent></main>' })
class Screen {}

it('emits "vertical-scroll-end" whenever the shopper scrolls down within the last 200 pixels', () => {
  const fixture = TestBed.createComponent(Screen);
  const main = fixture.nativeElement.firstChild as HTMLElement;
  Object.defineProperties(main, { scrollHeight: { value: 2000 }, clientHeight: { value: 800 } });
  const heard: number[] = [];
  TestBed.inject(Events).on('vertical-scroll-end', () => heard.push(main.scrollTop));
  for (const top of [1050, 900, 1000, 1001, 1100, 1050, 1060]) {
    main.scrollTop = top;
    main.dispatchEvent(new Event('scroll'));
  }
  expect(heard).toEqual([1001, 1100, 1060]);
});

it.each([
  ['https://video.example/watch?v=abc', 'abc'],
  ['https://video.example/embed/abc?start=3', 'abc'],
  ['https://short.example/abc', 'abc'],
  ['https://short.example/abc/?si=def', 'abc'],
  ['https://video.example/watch?v=abc&t=42', 'abc'],
  ['https://video.example/watch?v="><script>', '%22%3E%3Cscript%3E'],
])('the id in the video link %s is %s', (link, id) =>
  expect(videoUrl(link)).toBe(`${location.origin}/embed/${id}?&showinfo=0&autoplay=1&rel=0`),
);
