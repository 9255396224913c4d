import "./mascot-art.css";

export type MascotPose = "all-set" | "banner" | "confused" | "gaming" | "hello" | "loading" | "love";

/** Pipkin in one of the poses; decoration beside words that say the same. */
export function MascotArt({ pose, size = 160 }: { pose: MascotPose; size?: number }) {
  return (
    <img
      className={`pipkin-art pose-${pose}`}
      src={`/pipkin/${pose}.webp`}
      width={size}
      height={size}
      alt=""
      aria-hidden
      draggable={false}
      loading="lazy"
    />
  );
}
