import { hasMarked, OneTimeGuard } from "../../../application/ui/copy";
import "./secret-codes.css";

interface SecretCodesProps {
  /** The accessible name. */
  label: string;
  codes: readonly string[];
  /** They were copied or saved. */
  isKept: boolean;
  onKept: () => void;
}

/** Codes that are shown this once. */
export function SecretCodes({ label, codes, isKept, onKept }: SecretCodesProps) {
  return (
    <>
      <OneTimeGuard isKept={isKept} />
      <ul className="secret-codes" aria-label={label} dir="ltr" onCopy={() => hasMarked(codes) && onKept()}>
        {codes.map((code) => (
          <li key={code}>{code}</li>
        ))}
      </ul>
    </>
  );
}
