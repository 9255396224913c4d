import { createContext, useContext } from "react";
import { type Route, useRoute } from "../application/navigation/routes";

/** Behind open settings the frame still shows the place that they were opened from. */
export const ShownRoute = createContext<Route | null>(null);

export function useShownRoute(): Route {
  const current = useRoute();
  return useContext(ShownRoute) ?? current;
}
