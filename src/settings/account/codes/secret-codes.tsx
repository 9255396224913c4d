import "./secret-codes.css";

import { OneTimeGuard } from "../../../application/ui/copy";

interface SecretCodesProps {
  /** The accessible name. */
  label: string;
  codes: readonly string[];
  /** They were copied or saved. */
  isKept: boolean;
}

/** Codes that are shown this once. */
export function SecretCodes({ label, codes, isKept }: SecretCodesProps) {
  return (
    <>
      <OneTimeGuard isKept={isKept} />
      <ul className="secret-codes" aria-label={label} dir="ltr">
        {codes.map((code) => (
          <li key={code}>{code}</li>
        ))}
      </ul>
    </>
  );
}
