/** A picture that may be animated; who asked for less motion sees its first frame. */
import { type CSSProperties, useEffect, useRef, useState } from "react";
import { useReducedMotion } from "../people/look/motion";

/** A still needs no more pixels than a message shows. */
const LONGEST_SIDE = 640;

interface MotionAwareImageProps {
  src: string;
  alt: string;
  className?: string;
  style?: CSSProperties;
  title?: string;
  /** Also for who doesn't mind other things that move. */
  still?: boolean;
}

export function MotionAwareImage({ still = false, ...props }: MotionAwareImageProps) {
  const isReduced = useReducedMotion();
  if (isReduced || still) return <StillImage key={props.src} {...props} />;
  const { alt, ...image } = props;
  return <img {...image} alt={alt} draggable={false} />;
}

function StillImage({ src, alt, ...look }: MotionAwareImageProps) {
  const canvas = useRef<HTMLCanvasElement>(null);
  const [isDrawn, setDrawn] = useState(false);
  useEffect(() => {
    const image = new Image();
    image.onload = () => {
      if (canvas.current && drawOnto(canvas.current, image)) setDrawn(true);
    };
    image.src = src;
    return () => {
      image.onload = null;
    };
  }, [src]);
  return (
    <>
      {!isDrawn && alt}
      <canvas ref={canvas} role="img" aria-label={alt} hidden={!isDrawn} {...look} />
    </>
  );
}

function drawOnto(canvas: HTMLCanvasElement, image: HTMLImageElement): boolean {
  const { naturalWidth, naturalHeight } = image;
  const scale = Math.min(1, LONGEST_SIDE / naturalWidth, LONGEST_SIDE / naturalHeight);
  canvas.width = Math.max(1, Math.round(naturalWidth * scale));
  canvas.height = Math.max(1, Math.round(naturalHeight * scale));
  const surface = canvas.getContext("2d");
  surface?.drawImage(image, 0, 0, canvas.width, canvas.height);
  return surface !== null;
}
