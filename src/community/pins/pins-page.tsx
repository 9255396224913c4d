/** The pins of a community, and how many of its members wear each. */
import { Trash2 } from "lucide-react";
import { useEngine } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/data/action";
import { Loaded } from "../../application/ui/data/loaded";
import { useServedData } from "../../application/ui/data/served-data";
import { FormDialog } from "../../application/ui/dialogs/form-dialog";
import { type ShowDialog, useOwnDialog } from "../../application/ui/dialogs/own-dialog";
import { Facts } from "../../application/ui/facts";
import { ErrorBanner } from "../../application/ui/forms/forms";
import { ServicePicture } from "../../application/ui/pictures/service-picture";
import { PageFrame } from "../../application/ui/settings/page-frame";
import { Setting, SettingList } from "../../application/ui/settings/setting";
import { Card } from "../../application/ui/settings/settings-card";
import { pluralize } from "../../i18n/pluralize";
import { buildPinImageUrl } from "../../people/profile/profile-pins";
import type { OrgDetail } from "../org-records";
import { MakePinDialog } from "./make-pin-dialog";
import { PinHoldersDialog } from "./pin-holders-dialog";
import { type CommunityPin, deleteCommunityPin, knownPins, type PinsAnswer } from "./pins-api";

const WORN = "Pins your members wear on their profile, beside Vantro's own.";
const FOR_ALL = "Everyone sees them, since this community is public.";
const FOR_MEMBERS = "As this community is private, only its members see them.";
/**
 * Stands in while there is no answer: the title then reads 0/30, and with canManage false the
 * button to make a pin stays away until the service has said that this person may.
 */
const USUAL: PinsAnswer = { pins: [], canManage: false, limit: 30 };

/**
 * Asks for the pins by the community's id and hands the answer to PinRows. The dialogs of the rows
 * open through the same show as the one for a new pin, and their ui is drawn beside the card, so
 * none of them sits inside the rows that a reload redraws. An error goes to the banner only when
 * there is data as well, so known pins stay in view beneath it.
 */
export default function PinsPage({ title, detail }: { title: string; detail: OrgDetail }) {
  const { id: orgId, visibility } = detail.org;
  const known = useServedData(knownPins, orgId);
  const { show, ui } = useOwnDialog();
  const { pins, canManage, limit } = known.data ?? USUAL;
  // Making a pin asks for the list again before the dialog closes, since the title, the rows and
  // the limit check all come from that answer. At 30 pins of 30 the button that calls this is
  // disabled.
  const make = () =>
    show((close) => (
      <MakePinDialog
        orgId={orgId}
        onClose={close}
        onMade={() => {
          known.reload();
          close();
        }}
      />
    ));
  return (
    <PageFrame title={title}>
      <Card
        title={`Pins · ${pins.length}/${limit}`}
        sub={`${WORN} ${visibility === "public" ? FOR_ALL : FOR_MEMBERS}`}
        actions={
          canManage && (
            <button type="button" className="button small" disabled={pins.length >= limit} onClick={make}>
              Make a pin
            </button>
          )
        }
      >
        <ErrorBanner text={known.data && known.error} />
        <Loaded from={known}>
          {(answer) => <PinRows {...answer} orgId={orgId} show={show} reload={known.reload} />}
        </Loaded>
      </Card>
      {ui}
    </PageFrame>
  );
}

/**
 * Extends the answer because PinsPage spreads the whole of it into the props.
 */
interface PinRowsProps extends PinsAnswer {
  orgId: string;
  show: ShowDialog;
  reload: () => void;
}

/**
 * The same rows serve managers and everybody else: canManage picks the words of the first button
 * and decides whether there is one to delete with.
 */
function PinRows({ pins, canManage, orgId, show, reload }: PinRowsProps) {
  if (pins.length === 0) {
    return (
      <p className="faint">
        {canManage
          ? "No pins yet. Make one, like “Top helper” or “Event winner”, and give it to members."
          : "This community hasn't made any pins yet."}
      </p>
    );
  }
  // Passes reload as onChanged, so that the count in the row follows while the dialog is still
  // open. Its right to manage is the one from the answer that drew the row.
  const openHolders = (pin: CommunityPin) =>
    show((close) => (
      <PinHoldersDialog orgId={orgId} pin={pin} mayManage={canManage} onClose={close} onChanged={reload} />
    ));
  const askToDelete = (pin: CommunityPin) =>
    show((close) => <DeletePinDialog orgId={orgId} pin={pin} onClose={close} onDeleted={reload} />);
  return (
    <SettingList>
      {pins.map((pin) => (
        <Setting
          key={pin.id}
          icon={<ServicePicture src={buildPinImageUrl(pin.id)} width={40} height={40} alt="" />}
          title={pin.name}
          hint={describePin(pin)}
        >
          <button
            type="button"
            className="button secondary small"
            aria-label={`${canManage ? "Give or take back" : "Who has"} ${pin.name}`}
            onClick={() => openHolders(pin)}
          >
            {canManage ? "Give or take back" : "Who has it"}
          </button>
          {canManage && (
            <button
              type="button"
              className="icon-button"
              aria-label={`Delete ${pin.name}`}
              title="Delete"
              onClick={() => askToDelete(pin)}
            >
              <Trash2 size={18} aria-hidden />
            </button>
          )}
        </Setting>
      ))}
    </SettingList>
  );
}

/**
 * The count picks the wording: 1 gives "1 member has it", 2 gives "2 members have it".
 */
function describePin({ description, holders }: CommunityPin) {
  return <Facts of={[description, `${pluralize(holders, "member has", "members have")} it`]} />;
}

interface DeletePinDialogProps {
  orgId: string;
  pin: CommunityPin;
  onClose: () => void;
  onDeleted: () => void;
}

/**
 * The form and the request share one action, through which the dialog learns that the deletion is
 * running or has failed.
 */
function DeletePinDialog({ orgId, pin, onClose, onDeleted }: DeletePinDialogProps) {
  const engine = useEngine();
  const action = useAction();
  // The order matters: if the request fails, neither callback runs, so the dialog stays open and
  // the list isn't asked for again. After a success the list is reloaded first and the dialog
  // closed last.
  const remove = async () => {
    await deleteCommunityPin(engine, orgId, pin.id);
    onDeleted();
    onClose();
  };
  return (
    <FormDialog
      title={`Delete "${pin.name}"?`}
      submit={{ label: "Delete", busyLabel: "Deleting…", danger: true }}
      action={action}
      onSubmit={() => void action.run(remove)}
      onClose={onClose}
    >
      <p>It comes off everyone who has it.</p>
    </FormDialog>
  );
}
