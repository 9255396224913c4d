/** The pins that somebody was given, and what each is for. */
import { useState } from "react";
import type { ProfilePin } from "../../../contract/people/people-records";
import { getApiBase } from "../../application/api/config";
import { path } from "../../application/api/path";
import { ServicePicture } from "../../application/ui/pictures/service-picture";
import "./profile-pins.css";

/**
 * With 11 pins, 8 are drawn and the last button reads +3. With 8 or fewer there is no such button.
 */
const PROFILE_PINS_SHOWN = 8;

export function buildPinImageUrl(pinId: string): string {
  return getApiBase() + path`/v2/pins/${pinId}/image`;
}

/**
 * The filter drops an empty description, so no separator is left dangling: a pin "Helper" without
 * one, from a community "Chess", reads "Helper · From Chess".
 */
function pinTitle({ name, description, community }: ProfilePin): string {
  const giver = community ? `From ${community.name}` : "Vantro";
  return [name, description, giver].filter(Boolean).join(" · ");
}

export function ProfilePins({ pins }: { pins: readonly ProfilePin[] }) {
  // Goes one way: nothing here folds the pins up again while the component stays mounted.
  const [isExpanded, setExpanded] = useState(false);
  // The id is kept rather than the pin, so the detail follows the newest record. Pressing the
  // selected pin again sets it back to null.
  const [selectedId, setSelectedId] = useState<string | null>(null);
  // Comes after the hooks, which must run even when there are no pins.
  if (pins.length === 0) return null;
  const shown = isExpanded ? pins : pins.slice(0, PROFILE_PINS_SHOWN);
  const hidden = pins.length - shown.length;
  // Undefined when nothing is selected, and also when the selected pin is no longer in the list.
  // The detail then disappears without the id being reset.
  const selected = pins.find(({ id }) => id === selectedId);
  return (
    <div className="profile-pins">
      {shown.map((pin) => (
        <button
          key={pin.id}
          type="button"
          title={pinTitle(pin)}
          aria-label={pinTitle(pin)}
          aria-pressed={pin.id === selectedId}
          onClick={() => setSelectedId(pin.id === selectedId ? null : pin.id)}
        >
          <ServicePicture src={buildPinImageUrl(pin.id)} width={22} height={22} alt="" loading="lazy" />
        </button>
      ))}
      {hidden > 0 && (
        <button type="button" aria-label={`Show ${hidden} more pins`} onClick={() => setExpanded(true)}>
          +{hidden}
        </button>
      )}
      {selected && (
        <div className="profile-pins-detail" role="status">
          <ServicePicture src={buildPinImageUrl(selected.id)} width={40} height={40} alt="" />
          <span>
            <strong dir="auto">{selected.name}</strong>
            {selected.description && <span dir="auto">{selected.description}</span>}
            <small>{selected.community ? `Given by ${selected.community.name}` : "A Vantro pin"}</small>
          </span>
        </div>
      )}
    </div>
  );
}
