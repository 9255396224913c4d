/**
 * The decorations and frames that the project draws itself. The face is the middle circle of 100 units, so everything
 * here stands on its rim and leaves the room below, where a name follows.
 */

const around = (shape: string, angles: readonly number[]) =>
  angles.map((angle) => `<g transform="rotate(${angle} 60 60) translate(60 10)">${shape}</g>`).join("");

const every = (step: number, from = 0, to = 360) =>
  Array.from({ length: Math.ceil((to - from) / step) }, (_, index) => from + index * step);

function drawing(body: string): string {
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 120 120">${body}</svg>`;
}

const LEAF =
  '<path d="M0 3C-7 0-8-7-4-11 2-9 4-3 0 3Z" fill="#7fc35a"/><path d="M0 3-3-7" stroke="#4f8f35" fill="none"/>';
const FLOWER = `${every(72)
  .map((turn) => `<ellipse cy="-4.4" rx="3.2" ry="4.4" transform="rotate(${turn})"/>`)
  .join("")}<circle r="2.4" fill="#ffd166"/>`;
const EAR =
  '<path d="M-13 6C-12-4-8-12-3-15 4-10 9-4 12 3Z"/><path d="M-7 3C-7-3-5-7-3-9 1-6 4-3 6 1Z" fill="#f7a8b8"/>';
const BULB = '<path d="M0 0v-2" stroke="#5b6b5f"/><path d="M0-2c4-3 3-8 0-8s-4 5 0 8Z"/>';

/** Name and drawing by the id under which a look keeps it. */
export const DECORATION_ART: Readonly<Record<string, { name: string; svg: string }>> = {
  sprout: {
    name: "Sprout",
    svg: drawing(
      `<g transform="translate(60 21)" stroke="#4f8f35" stroke-width="1.4">
        <path d="M0 0C-1-5-1-7 0-10" fill="none" stroke-width="3"/>
        <path d="M0-8C-14-16-24-10-27-3-16 3-5 2 0-8Z" fill="#8fd068"/>
        <path d="M0-8C12-20 24-14 28-6 18 1 6 1 0-8Z" fill="#a9e07f"/>
      </g>`,
    ),
  },
  "cat-ears": {
    name: "Cat ears",
    svg: drawing(
      `<g fill="#8a6f5c">
        <g transform="rotate(-34 60 60) translate(60 12)">${EAR}</g>
        <g transform="rotate(34 60 60) translate(60 12) scale(-1 1)">${EAR}</g>
      </g>`,
    ),
  },
  "flower-crown": {
    name: "Flower crown",
    svg: drawing(
      `${around(LEAF, every(22, -77, 88))}
      <g fill="#f59ab5">${around(FLOWER, [-66, -22, 22, 66])}</g><g fill="#fff3e6">${around(FLOWER, [-44, 0, 44])}</g>`,
    ),
  },
  "string-lights": {
    name: "String lights",
    svg: drawing(
      `<circle cx="60" cy="60" r="50" fill="none" stroke="#5b6b5f" stroke-width="1.6"/>${[
        "#ffd166",
        "#ff8fa3",
        "#8ecae6",
      ]
        .map((colour, index) => `<g fill="${colour}">${around(BULB, every(75, 25 * index - 137.5, 140))}</g>`)
        .join("")}`,
    ),
  },
  headphones: {
    name: "Headphones",
    svg: drawing(
      `<path d="M9 62a51 51 0 0 1 102 0" fill="none" stroke="#53606e" stroke-width="6"/>
      <rect x="2" y="52" width="13" height="26" rx="6.5" fill="#f2b046"/>
      <rect x="105" y="52" width="13" height="26" rx="6.5" fill="#f2b046"/>`,
    ),
  },
};

/** Frames that move where there is room for it, and stand still everywhere else. */
export const FRAME_ART: Readonly<Record<string, (isMoving: boolean) => string>> = {
  "moon-orbit": (isMoving) =>
    drawing(
      `<circle cx="60" cy="60" r="52" fill="none" stroke="#8b93ff" stroke-width="1.6" stroke-dasharray="2 6" stroke-linecap="round"/>
      <g>${turning(isMoving, 14)}<g transform="translate(60 8)"><circle r="6.5" fill="#f4ecd8"/><circle cx="2.4" cy="-1.4" r="1.6" fill="#d8ccb0"/><circle cx="-2.2" cy="1.8" r="1.1" fill="#d8ccb0"/></g></g>`,
    ),
  fireflies: (isMoving) =>
    drawing(
      `<circle cx="60" cy="60" r="52" fill="none" stroke="#3d6b4f" stroke-width="2"/>
      <g fill="#e8ff8a">${every(40)
        .map(
          (angle, index) =>
            `<circle r="2.6" transform="rotate(${angle} 60 60) translate(60 ${index % 2 ? 5 : 9})">${glowing(isMoving, index)}</circle>`,
        )
        .join("")}</g>`,
    ),
};

function turning(isMoving: boolean, seconds: number): string {
  if (!isMoving) return "";
  return `<animateTransform attributeName="transform" type="rotate" from="0 60 60" to="360 60 60" dur="${seconds}s" repeatCount="indefinite"/>`;
}

function glowing(isMoving: boolean, index: number): string {
  if (!isMoving) return "";
  return `<animate attributeName="opacity" values="1;0.25;1" dur="${2.4 + (index % 3) * 0.7}s" repeatCount="indefinite"/>`;
}
