/** One subject among the settings of a conversation. */
import type { ReactNode } from "react";
import "./subject-card.css";

export function SubjectCard({ children }: { children: ReactNode }) {
  return <div className="subject-card">{children}</div>;
}
