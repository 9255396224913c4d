import type { ReactNode } from "react";
import { useFileChooser } from "./file-chooser";

interface FileButtonProps {
  /** Types that the file dialog offers. */
  accept: string;
  disabled?: boolean;
  onFile: (file: File) => void;
  children: ReactNode;
}

export function FileButton({ accept, disabled, onFile, children }: FileButtonProps) {
  const chooser = useFileChooser({ accept, onFiles: ([file]) => file && onFile(file) });
  return (
    <>
      <button type="button" className="button secondary small" disabled={disabled} onClick={chooser.open}>
        {children}
      </button>
      {chooser.ui}
    </>
  );
}
