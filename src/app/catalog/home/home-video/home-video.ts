import { Component, DestroyRef, ElementRef, NgZone, afterNextRender, inject, input, viewChild } from '@angular/core';
import type { HomePagePicture } from '../../../frame/config/types';
import { attach } from './play';
import { isMotionUnwanted } from '../../../frame/motion';

/** Its first picture may come later than it says that it plays. */
const FIRST_PICTURE_MS = 200;

/** The retailer's silent video. It plays while it is seen, and until then nothing of it is fetched but its still. */
@Component({
  selector: 'home-video',
  template: `
    @if (video().sasUrl; as still) {
      <img alt="" [src]="still" />
    }
    <video #player loop playsinline aria-hidden="true" [class.playing]="videoIsPlaying" [muted]="true"></video>
  `,
  styleUrl: './home-video.scss',
  host: { '[hidden]': 'failed && !video().sasUrl' },
})
export class HomeVideo {
  readonly video = input.required<HomePagePicture>();
  private readonly player = viewChild.required<ElementRef<HTMLVideoElement>>('player');
  private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly zone = inject(NgZone);
  private readonly destroyRef = inject(DestroyRef);

  protected videoIsPlaying = false;
  protected failed = false;
  private attached?: Promise<unknown>;
  private isSeen = false;

  constructor() {
    if (isUnwanted()) this.failed = true;
    else afterNextRender(() => this.watch());
  }

  private watch(): void {
    const element = this.player().nativeElement;
    element.addEventListener('play', () => {
      setTimeout(() => this.zone.run(() => (this.videoIsPlaying = !this.failed)), FIRST_PICTURE_MS);
    });
    element.addEventListener('error', () => this.fail());
    const observer = new IntersectionObserver(entries => {
      this.isSeen = entries.at(-1)!.isIntersecting;
      if (this.isSeen) void this.play(element);
      else element.pause();
    });
    observer.observe(this.host);
    this.destroyRef.onDestroy(() => observer.disconnect());
  }

  private async play(element: HTMLVideoElement): Promise<void> {
    try {
      await (this.attached ??= this.attach(element));
      if (this.isSeen && !this.failed) await element.play();
    } catch {
      // Some phones play nothing by themselves to save power: the still remains.
    }
  }

  private async attach(element: HTMLVideoElement): Promise<void> {
    try {
      const detach = await attach(element, this.video().url, () => this.fail());
      // The player may come after the shopper has left.
      if (this.destroyRef.destroyed) detach();
      else this.destroyRef.onDestroy(detach);
    } catch {
      this.fail();
    }
  }

  private fail(): void {
    this.zone.run(() => {
      this.failed = true;
      this.videoIsPlaying = false;
    });
  }
}

/** By those who want things to stand still, or pay for what they fetch. */
function isUnwanted(): boolean {
  const { connection } = navigator as { connection?: { saveData?: boolean } };
  return !!connection?.saveData || isMotionUnwanted();
}
