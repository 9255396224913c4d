/** How large a picture stands in the viewer, and which part of it. Sizes are in pixels of the page. */

export interface Size {
  width: number;
  height: number;
}

/** The whole picture, its whole width, or a scale of the user's own. */
export type Zoom = "fit" | "width" | number;

export const STEP = 1.5;
export const WHEEL_STEP = 1.2;
export const LARGEST = 4;
const SMALLEST = 0.05;

/** Small pictures aren't made larger by themselves. */
export function scaleOf(zoom: Zoom, picture: Size, view: Size): number {
  if (typeof zoom === "number") return zoom;
  const wide = view.width / picture.width;
  return Math.min(1, wide, zoom === "fit" ? view.height / picture.height : 1);
}

export function smallestScale(picture: Size, view: Size): number {
  return Math.min(scaleOf("fit", picture, view), SMALLEST);
}

export function clampScale(scale: number, picture: Size, view: Size): number {
  return Math.min(LARGEST, Math.max(smallestScale(picture, view), scale));
}

export interface Place {
  left: number;
  top: number;
}

/** The point of the picture in the middle of the view. A picture smaller than the view stands in its middle. */
export function centreOf({ left, top }: Place, picture: Size, view: Size, scale: number): Place {
  const along = (scrolled: number, length: number, room: number) =>
    (scrolled + room / 2 - Math.max(0, (room - length * scale) / 2)) / scale;
  return {
    left: along(left, picture.width, view.width),
    top: along(top, picture.height, view.height),
  };
}

/** How far the view must be scrolled for that point to be in its middle. */
export function scrollTo(centre: Place, picture: Size, view: Size, scale: number): Place {
  const along = (point: number, length: number, room: number) =>
    point * scale + Math.max(0, (room - length * scale) / 2) - room / 2;
  return {
    left: along(centre.left, picture.width, view.width),
    top: along(centre.top, picture.height, view.height),
  };
}
