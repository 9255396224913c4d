interface BrandMarkProps {
  size?: number;
  title?: string;
}

export function BrandMark({ size = 40, title = "Vantro" }: BrandMarkProps) {
  return (
    <img
      src="/pipkin-128.png"
      srcSet="/pipkin-128.png 128w, /pipkin-256.png 256w"
      sizes={`${size}px`}
      width={size}
      height={size}
      alt={title}
      draggable={false}
      style={{ borderRadius: Math.round(size * 0.24) }}
    />
  );
}
