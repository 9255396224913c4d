/*
 * Draws an ordinary button that stands in for a hidden file input. A click is passed on to the
 * input through a ref, and the first file chosen goes to onFile.
 */
import { type ReactNode, useRef } from "react";

interface FileButtonProps {
  /** Types that the file dialog offers. */
  accept: string;
  disabled?: boolean;
  onFile: (file: File) => void;
  children: ReactNode;
}

export function FileButton({ accept, disabled, onFile, children }: FileButtonProps) {
  const input = useRef<HTMLInputElement>(null);
  return (
    <>
      <button
        type="button"
        className="button secondary small"
        disabled={disabled}
        onClick={() => input.current?.click()}
      >
        {children}
      </button>
      <input
        ref={input}
        type="file"
        accept={accept}
        hidden
        onChange={({ currentTarget }) => {
          // Must be read before the value is emptied, which also empties files.
          const file = currentTarget.files?.[0];
          // The same file can be chosen again.
          currentTarget.value = "";
          if (file) onFile(file);
        }}
      />
    </>
  );
}
