/** One subject among the settings of a conversation. */
import type { ReactNode } from "react";
import "./details-card.css";

export function DetailsCard({ children }: { children: ReactNode }) {
  return <div className="details-card">{children}</div>;
}
