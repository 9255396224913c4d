import { useEffect, useRef } from "react";

interface PickedPicture {
  /** The picture's address while it isn't saved yet. */
  show: (bytes: Uint8Array, type: string) => string;
  /** Null for every address but the last. */
  bytesOf: (address: unknown) => Uint8Array | null;
}

/** A chosen picture that can be seen before it is saved. What it takes is given back with the next one, or at the end. */
export function usePickedPicture(): PickedPicture {
  const picked = useRef<{ address: string; bytes: Uint8Array }>(null);
  const release = () => {
    if (picked.current) URL.revokeObjectURL(picked.current.address);
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: only when the component goes
  useEffect(() => release, []);
  return {
    show: (bytes, type) => {
      release();
      const address = URL.createObjectURL(new Blob([new Uint8Array(bytes)], { type }));
      picked.current = { address, bytes };
      return address;
    },
    bytesOf: (address) => {
      const { current } = picked;
      return current && current.address === address ? current.bytes : null;
    },
  };
}
