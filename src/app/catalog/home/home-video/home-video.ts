import { Component, DestroyRef, ElementRef, NgZone, afterNextRender, inject, input, viewChild } from '@angular/core';
import type { HomePagePicture } from '../../../frame/config/types';
import { attachVideo } from './play';
import { isMotionUnwanted } from '../../../frame/motion';

/** How long the first picture may take to appear after the video has emitted "play". */
const FIRST_PICTURE_MS = 200;

/** The retailer's video, without sound. It plays while it is visible. Until then, only its still picture is loaded. */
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
    if (isVideoUnwanted()) this.failed = true;
    else afterNextRender(() => this.playWhileVisible());
  }

  private playWhileVisible(): void {
    const element = this.player().nativeElement;
    element.addEventListener('play', () => {
      setTimeout(() => this.zone.run(() => (this.videoIsPlaying = !this.failed)), FIRST_PICTURE_MS);
    });
    element.addEventListener('error', () => this.markFailed());
    const observer = new IntersectionObserver(entries => {
      this.isSeen = entries.at(-1)!.isIntersecting;
      if (this.isSeen) void this.loadAndPlay(element);
      else element.pause();
    });
    observer.observe(this.host);
    this.destroyRef.onDestroy(() => observer.disconnect());
  }

  private async loadAndPlay(element: HTMLVideoElement): Promise<void> {
    try {
      await (this.attached ??= this.loadVideo(element));
      if (this.isSeen && !this.failed) await element.play();
    } catch {
      // Some phones don't let videos start by themselves, to save power. The still picture remains.
    }
  }

  private async loadVideo(element: HTMLVideoElement): Promise<void> {
    try {
      const detach = await attachVideo(element, this.video().url, () => this.markFailed());
      // The shopper may have left the screen while the player was loading.
      if (this.destroyRef.destroyed) detach();
      else this.destroyRef.onDestroy(detach);
    } catch {
      this.markFailed();
    }
  }

  private markFailed(): void {
    this.zone.run(() => {
      this.failed = true;
      this.videoIsPlaying = false;
    });
  }
}

/** Whether the video shouldn't play, because the shopper wants less motion, or wants to save data. */
function isVideoUnwanted(): boolean {
  const { connection } = navigator as { connection?: { saveData?: boolean } };
  return !!connection?.saveData || isMotionUnwanted();
}
