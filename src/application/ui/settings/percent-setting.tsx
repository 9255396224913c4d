/** A line of settings with a share of a hundred. */
import { useSharedText } from "../../../i18n/one-language";
import { Slider } from "../forms/slider";
import "./percent-setting.css";

interface PercentSettingProps {
  title: string;
  value: number;
  min?: number;
  disabled?: boolean;
  onChange: (value: number) => void;
}

const STEP = 5;

export function PercentSetting({ title, value, min = 0, disabled, onChange }: PercentSettingProps) {
  const text = useSharedText();
  const words = text("nt_volume_value", { n: value });
  return (
    <div className="setting percent-setting">
      <strong aria-hidden>{title}</strong>
      <Slider
        label={title}
        min={min}
        max={100}
        step={STEP}
        value={value}
        valueText={words}
        disabled={disabled}
        onValue={onChange}
      />
      <span className="faint" aria-hidden>
        {words}
      </span>
    </div>
  );
}
