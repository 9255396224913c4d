/*
 * Encodes a text as a square of modules and draws the dark ones as a single SVG path on white.
 */
import encodeQR from "qr";

interface QrCodeProps {
  text: string;
  /** The accessible name. */
  label: string;
  size?: number;
}

/** Dark on white in every theme, as cameras expect it. */
export function QrCode({ text, label, size = 176 }: QrCodeProps) {
  const modules = encodeQR(text, "raw", { ecc: "medium", border: 2 });
  // A dark module in column 5 of row 2 becomes "M5 2h1v1h-1z"; a light one gives an empty list,
  // which flatMap drops.
  const dark = modules.flatMap((row, y) => row.flatMap((isDark, x) => (isDark ? `M${x} ${y}h1v1h-1z` : [])));
  return (
    <svg
      role="img"
      aria-label={label}
      width={size}
      height={size}
      viewBox={`0 0 ${modules.length} ${modules.length}`}
      shapeRendering="crispEdges"
    >
      <rect width="100%" height="100%" fill="#ffffff" />
      <path d={dark.join("")} fill="#13221f" />
    </svg>
  );
}
