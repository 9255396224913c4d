/** Who has a pin, and for those who look after the community: giving it and taking it back. */
import { useCallback, useMemo } from "react";
import { useEngine } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/data/action";
import { ModalDialog } from "../../application/ui/dialogs/dialog";
import { ErrorBanner } from "../../application/ui/forms/forms";
import { ChoiceList } from "../../application/ui/lists/choice-list";
import { useListData } from "../../application/ui/lists/list-data";
import { LoadedList } from "../../application/ui/lists/loaded-list";
import { ServicePicture } from "../../application/ui/pictures/service-picture";
import { buildPinImageUrl } from "../../people/profile/profile-pins";
import { NamedMember } from "../members/named-member";
import { PERSON, useMembers } from "../pickers/person-choice";
import { awardPin, type CommunityPin, fetchPinHolders, type PinHolder, revokePin } from "./pins-api";
import "./pin-holders-dialog.css";

const MOST_OFFERED = 30;

interface PinHoldersDialogProps {
  orgId: string;
  pin: CommunityPin;
  mayManage: boolean;
  onClose: () => void;
  onChanged: () => void;
}

/**
 * Defined outside the component, like nameOf, so that the list gets the same functions on every
 * render.
 */
const keyOf = ({ userId }: PinHolder) => userId;
const nameOf = ({ displayName }: PinHolder) => displayName;

export function PinHoldersDialog({ orgId, pin, mayManage, onClose, onChanged }: PinHoldersDialogProps) {
  const engine = useEngine();
  // One action serves giving and taking back, so while either runs, every button and every offered
  // member is disabled.
  const { run, busy, error } = useAction();
  // Loaded again when the pin or the community changes, and through reload after each change made
  // here.
  const holders = useListData(() => fetchPinHolders(engine, orgId, pin.id), [engine, orgId, pin.id]);
  const findMembers = useMembers(orgId);
  const { reload } = holders;
  // Empty until the holders have arrived. Once they have, everyone in it is left out of the
  // members offered below.
  const held = useMemo(() => new Set(holders.data?.map(keyOf)), [holders.data]);
  // Giving and taking back have the same parameters and differ only in the call, so awardPin and
  // revokePin both fit as `work`.
  const change = useCallback(
    (work: typeof awardPin, userId: string) =>
      void run(async () => {
        // If this fails, neither line below runs: the list stays as it was and the error shows in
        // the banner. If it works, reload brings the new holders, which also renews `held`, and
        // onChanged tells whoever opened the dialog.
        await work(engine, orgId, pin.id, userId);
        reload();
        onChanged();
      }),
    [engine, orgId, pin.id, run, reload, onChanged],
  );
  // Made anew only when the right to manage, `busy` or `change` differs. `busy` has to be among
  // them, or the buttons would stay enabled during a change.
  const row = useCallback(
    ({ userId, username, displayName }: PinHolder) => (
      <div className="person-row">
        <NamedMember id={userId} displayName={displayName} line={username && `@${username}`} />
        {mayManage && (
          <button
            type="button"
            className="button secondary small"
            aria-label={`Take back from ${displayName}`}
            disabled={busy}
            onClick={() => change(revokePin, userId)}
          >
            Take back
          </button>
        )}
      </div>
    ),
    [mayManage, busy, change],
  );
  // The banner puts a failed change before a failed load, and mentions the load only if holders
  // are already on screen. Without the right to manage, both the buttons in the rows and the whole
  // section for giving are left out.
  return (
    <ModalDialog title={pin.name} onClose={onClose}>
      <div className="pin-holders-dialog">
        <div className="pin-holders-dialog-pin">
          <ServicePicture src={buildPinImageUrl(pin.id)} width={48} height={48} alt="" />
          <p dir="auto">{pin.description ?? "A pin from this community."}</p>
        </div>
        <ErrorBanner text={error ?? (holders.data && holders.error)} />
        <section aria-label="Who has it">
          <h3 className="group-heading">Who has it</h3>
          <LoadedList
            label="Who has it"
            from={holders}
            keyOf={keyOf}
            nameOf={nameOf}
            row={row}
            empty={<p className="faint">Nobody yet.</p>}
          />
        </section>
        {mayManage && (
          <section aria-label="Give it to">
            <h3 className="group-heading">Give it to</h3>
            <ChoiceList
              {...PERSON}
              label="Members without this pin"
              searchLabel="Search members"
              from={findMembers}
              most={MOST_OFFERED}
              isOffered={({ id }) => !held.has(id)}
              isDisabled={() => busy}
              effect={() => ({ text: "Give", state: "offered" })}
              onPick={({ id }) => change(awardPin, id)}
            />
          </section>
        )}
      </div>
    </ModalDialog>
  );
}
