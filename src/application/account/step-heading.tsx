import { type RefObject, useEffect, useRef } from "react";
import { FormHeading } from "../ui/forms/forms";
import "./step-heading.css";

interface StepHeadingProps {
  title: string;
  sub?: string;
}

export function StepHeading({ title, sub }: StepHeadingProps) {
  return (
    <div ref={useHeadingFocus(title)} className="step-heading">
      <FormHeading title={title} sub={sub} />
    </div>
  );
}

/**
 * Where a new step has no field to type in, its heading takes the focus, so that a screen reader tells of the change.
 * The reference is for an element around the heading.
 */
export function useHeadingFocus(title: string): RefObject<HTMLDivElement | null> {
  const place = useRef<HTMLDivElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another title is another step
  useEffect(() => {
    const heading = place.current?.querySelector<HTMLElement>("h1, h2");
    if (!heading || document.activeElement !== document.body) return;
    heading.tabIndex = -1;
    heading.focus({ preventScroll: true });
  }, [title]);
  return place;
}
