/** Whether an element is on screen or about to be, so that only such pictures are loaded and decoded. */
import { useCallback, useState } from "react";

/** A good page of messages above and below. */
const MARGIN = "800px 0px";

const watched = new Map<Element, (isNear: boolean) => void>();
let observer: IntersectionObserver | null = null;

/** One for all that is watched, and gone with the last of it. The margin also holds inside the lists that scroll. */
function sharedObserver(): IntersectionObserver {
  const options: IntersectionObserverInit & { scrollMargin: string } = {
    rootMargin: MARGIN,
    scrollMargin: MARGIN,
  };
  observer ??= new IntersectionObserver((entries) => {
    for (const { target, isIntersecting } of entries) watched.get(target)?.(isIntersecting);
  }, options);
  return observer;
}

/** Answers a ref for the element. */
export function useInView(): {
  isNear: boolean;
  place: (element: Element | null) => (() => void) | undefined;
} {
  const [isNear, setNear] = useState(false);
  const place = useCallback((element: Element | null) => {
    if (!element) return;
    const sight = sharedObserver();
    watched.set(element, setNear);
    sight.observe(element);
    return () => {
      watched.delete(element);
      sight.unobserve(element);
      if (watched.size === 0) observer = null;
    };
  }, []);
  return { isNear, place };
}
