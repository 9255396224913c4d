/** Runs in a worker: the timers of a window that nobody sees go off once a second, which no film would survive. */
self.onmessage = ({ data: pause }: MessageEvent<number>) => {
  setInterval(() => self.postMessage(null), pause);
};
