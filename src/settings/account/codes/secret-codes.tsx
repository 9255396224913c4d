import "./secret-codes.css";

interface SecretCodesProps {
  /** The accessible name. */
  label: string;
  codes: readonly string[];
}

/** Codes that are shown this once. */
export function SecretCodes({ label, codes }: SecretCodesProps) {
  return (
    <ul className="secret-codes" aria-label={label} dir="ltr">
      {codes.map((code) => (
        <li key={code}>{code}</li>
      ))}
    </ul>
  );
}
