import type { AvatarEffect } from "../../../contract/people/collectible-records";
import { useReducedMotion } from "./motion";
import "./particle-effect.css";

/** What moves over a banner. It lets the pointer through. */
export function ParticleEffect({ effect }: { effect: AvatarEffect | null | undefined }) {
  const isReduced = useReducedMotion();
  if (!effect || isReduced) return null;
  return <span className={`fx fx-${effect}`} aria-hidden />;
}
