import { Component } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { Events } from '../events';
import { openLinksOutside } from '../shell/links';
import { videoAddress } from './iframe';
import { MainContent } from './main-content';

@Component({ imports: [MainContent], template: '<main mainContent></main>' })
class Screen {}

it('the end of a screen is told on the way down only, at each step within its last 200 pixels', () => {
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
  ['https://video.example/watch?v="><script>', '%22%3E%3Cscript%3E'],
])('the video of %s is %s', (link, id) =>
  expect(videoAddress(link)).toBe(`${location.origin}/embed/${id}?&showinfo=0&autoplay=1&rel=0`),
);

it('in the phone app links to a window of their own leave the page', () => {
  const opened: unknown[] = [];
  vi.spyOn(window, 'open').mockImplementation((...args) => (opened.push(args), null));
  openLinksOutside();
  document.body.innerHTML = `
    <a href="https://a.example/" target="_blank"><b>a</b></a>
    <a href="https://b.example/" target="_blank" shell-target="_system"><b>b</b></a>
    <a href="#c"><b>c</b></a>
    <a target="_blank"><b>d</b></a>`;
  const followed = [...document.querySelectorAll('b')].map(each =>
    each.dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true })),
  );
  expect(opened).toEqual([
    ['https://a.example/', '_blank'],
    ['https://b.example/', '_system'],
  ]);
  expect(followed).toEqual([false, false, true, true]);
});
