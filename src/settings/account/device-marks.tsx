import type { LucideIcon } from "lucide-react";

/** What kind of device it is. */
export function DevicePicture({ Icon }: { Icon: LucideIcon }) {
  return (
    <span className="icon-tile">
      <Icon size={18} aria-hidden />
    </span>
  );
}

export function ThisComputer() {
  return <span className="tag live">This computer</span>;
}
