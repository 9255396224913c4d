/** Chooses the skin tone in which hands and people are shown and sent. */
import { useEffect, useRef } from "react";
import { useEngine } from "../../application/state/engine-context";
import { useRadioKeys } from "../../application/ui/forms/radio-keys";
import { emojiWithTone } from "./emoji-catalog";
import { SKIN_TONE_LABELS, setEmojiTone } from "./emoji-prefs";

const SAMPLE = { emoji: "✋", tones: ["✋🏻", "✋🏼", "✋🏽", "✋🏾", "✋🏿"] };

interface SkinToneButtonProps {
  tone: number;
  isOpen: boolean;
  onToggle: () => void;
}

export function SkinToneButton({ tone, isOpen, onToggle }: SkinToneButtonProps) {
  return (
    <button
      type="button"
      className="icon-button"
      aria-label="Skin tone"
      aria-expanded={isOpen}
      onClick={onToggle}
    >
      {emojiWithTone(SAMPLE, tone)}
    </button>
  );
}

export function SkinTones({ tone, onDone }: { tone: number; onDone: () => void }) {
  const engine = useEngine();
  const row = useRef<HTMLDivElement>(null);
  const radioKeys = useRadioKeys(SKIN_TONE_LABELS, SKIN_TONE_LABELS[tone]);
  useEffect(() => {
    row.current?.querySelector<HTMLElement>('[aria-checked="true"]')?.focus();
  }, []);
  return (
    <div ref={row} className="emoji-picker-tones" role="radiogroup" aria-label="Skin tone">
      {SKIN_TONE_LABELS.map((label, choice) => (
        // biome-ignore lint/a11y/useSemanticElements: a native choice is made by passing it with the arrow keys
        <button
          key={label}
          type="button"
          role="radio"
          className="icon-button"
          aria-label={label}
          title={label}
          aria-checked={choice === tone}
          onClick={() => {
            setEmojiTone(engine, choice);
            onDone();
          }}
          {...radioKeys(label)}
        >
          {emojiWithTone(SAMPLE, choice)}
        </button>
      ))}
    </div>
  );
}
