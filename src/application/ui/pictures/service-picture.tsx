/** A picture that has an address of its own with the service. Nothing of it is drawn before its size is known. */
import { type ComponentProps, useState } from "react";
import { isShownSize } from "../../../../contract/pictures/picture-rules";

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
    const { naturalWidth: width, naturalHeight: height } = element;
    if (isShownSize({ width, height, frames: 1 })) setMeasured(image.src);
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
