import { type ReactNode, useRef } from "react";

interface FileChooserOptions {
  /** Types that the system's dialog offers. */
  accept?: string;
  multiple?: boolean;
  /** The accessible name. */
  label?: string;
  /** Not called when nothing was chosen. */
  onFiles: (files: File[]) => void;
}

/** Opens the system's file dialog. `ui` has to stand somewhere in the page. */
export function useFileChooser({ onFiles, label, ...input }: FileChooserOptions): {
  open: () => void;
  ui: ReactNode;
} {
  const chooser = useRef<HTMLInputElement>(null);
  const ui = (
    <input
      {...input}
      ref={chooser}
      type="file"
      hidden
      aria-label={label}
      onChange={({ currentTarget }) => {
        const files = [...(currentTarget.files ?? [])];
        // The same file can be chosen again.
        currentTarget.value = "";
        if (files.length > 0) onFiles(files);
      }}
    />
  );
  return { open: () => chooser.current?.click(), ui };
}
