/** How far a sound or a video is, for controls of the app's own look. */
import { type RefObject, useRef, useState } from "react";

export interface MediaClock<Media extends HTMLMediaElement> {
  /** Both go onto the element. */
  media: RefObject<Media | null>;
  events: Record<"onPlay" | "onPause" | "onTimeUpdate" | "onDurationChange", () => void>;
  isPlaying: boolean;
  /** In seconds, like the duration. */
  time: number;
  /** 0 while unknown. */
  duration: number;
  toggle: () => void;
  seek: (time: number) => void;
}

/** A recording may not know its own length; `told` is what the message says, in milliseconds. */
export function useMediaClock<Media extends HTMLMediaElement>(told = 0): MediaClock<Media> {
  const media = useRef<Media>(null);
  const [isPlaying, setPlaying] = useState(false);
  const [time, setTime] = useState(0);
  const [duration, setDuration] = useState(told / 1000);
  const read = () => {
    const element = media.current;
    if (!element) return;
    setPlaying(!element.paused);
    setTime(element.currentTime);
    if (Number.isFinite(element.duration)) setDuration(element.duration);
  };
  const toggle = () => {
    const element = media.current;
    if (element?.paused) element.play().catch(() => {});
    else element?.pause();
  };
  const seek = (next: number) => {
    if (media.current) media.current.currentTime = next;
    setTime(next);
  };
  return {
    media,
    events: { onPlay: read, onPause: read, onTimeUpdate: read, onDurationChange: read },
    isPlaying,
    time,
    duration,
    toggle,
    seek,
  };
}
