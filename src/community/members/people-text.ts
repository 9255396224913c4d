/**
 * Words a number of people, singular for exactly 1.
 */
export function peopleText(count: number): string {
  return count === 1 ? "1 person" : `${count} people`;
}
