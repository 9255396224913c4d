/** What in people's words is a link: what anybody could follow is also what some channels don't take. */

/**
 * Also right behind a letter, as where words stand without spaces. Ends before the punctuation of the sentence around it, and
 * before a letter that turns the others round and would let the address read as another one.
 */
const ADDRESS =
  /https?:\/\/[^\s<>"'\u202A-\u202E\u2066-\u2069]+[^\s<>"'\u202A-\u202E\u2066-\u2069.,;:!?)\]]/gi;

export function addressesIn(text: string): { at: number; address: string }[] {
  return Array.from(text.matchAll(ADDRESS), ({ 0: address, index: at }) => ({ at, address }));
}
