import "./measures.css";

interface MeasuresProps {
  pairs: readonly (readonly [name: string, value: string])[];
}

/** What the service has measured, each by its name. */
export function Measures({ pairs }: MeasuresProps) {
  return (
    <dl className="measures">
      {pairs.map(([name, value]) => (
        <div key={name}>
          <dt>{name}</dt>
          <dd>{value}</dd>
        </div>
      ))}
    </dl>
  );
}
