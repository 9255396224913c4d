/** A picture that has an address of its own with the service. Nothing of it is drawn before its size is known. */
import { type ComponentProps, useEffect, useState } from "react";
import { isShownSize } from "../../../../contract/pictures/picture-rules";

function leavesRoom({ naturalWidth: width, naturalHeight: height }: HTMLImageElement): boolean {
  return isShownSize({ width, height, frames: 1 });
}

interface ServicePictureProps extends ComponentProps<"img"> {
  src: string;
  alt: string;
  /** It can't be had, or is too large to be drawn. */
  onUnshown?: () => void;
}

export function ServicePicture({ style, onUnshown, ...image }: ServicePictureProps) {
  const [measured, setMeasured] = useState<string | null>(null);
  const measure = (element: HTMLImageElement | null) => {
    // One that is in the memory already shows in its first frame.
    if (!element?.complete || element.naturalWidth === 0) return;
    if (leavesRoom(element)) setMeasured(image.src);
    else onUnshown?.();
  };
  return (
    // biome-ignore lint/a11y/useAltText: it comes with the others
    <img
      {...image}
      ref={measure}
      style={{ ...style, visibility: measured === image.src ? undefined : "hidden" }}
      onLoad={({ currentTarget }) => measure(currentTarget)}
      onError={onUnshown}
    />
  );
}

/** The same for a picture that a stylesheet draws: its address, as soon as that may be named there. */
export function useMeasuredAddress(address: string | null): string | null {
  const [measured, setMeasured] = useState<string | null>(null);
  useEffect(() => {
    if (!address) return;
    const image = new Image();
    image.onload = () => {
      if (leavesRoom(image)) setMeasured(address);
    };
    image.src = address;
    return () => {
      image.onload = null;
    };
  }, [address]);
  return measured === address ? address : null;
}
