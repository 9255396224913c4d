import { type RefObject, useEffect, useState } from "react";
import { watchSeen } from "../people/look/motion";

/** True from the moment when the element first comes into sight. */
export function useSeen(element: RefObject<Element | null>): boolean {
  const [isSeen, setSeen] = useState(false);
  useEffect(() => {
    if (isSeen || !element.current) return;
    return watchSeen(element.current, (seen) => seen && setSeen(true));
  }, [element, isSeen]);
  return isSeen;
}
