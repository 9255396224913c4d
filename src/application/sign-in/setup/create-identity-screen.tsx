import { useText } from "../../../i18n/text";
import { authErrorText } from "../../account/auth-error-text";
import { createIdentityAndRegister, type NewIdentity } from "../../account/keys/enrolment";
import { StepHeading } from "../../account/step-heading";
import { useLeaveGuard } from "../../navigation/page-hold";
import { useAction } from "../../ui/data/action";
import { Form, SubmitButton, TextLinkButton } from "../../ui/forms/forms";
import type { SetupWayProps } from "./setup-way";

interface CreateIdentityScreenProps extends Omit<SetupWayProps, "onEnrolled"> {
  /** Fails when this computer can't keep an account. */
  /** Called even when the screen is gone by then: nobody can make this recovery key again. */
  onCreated: (made: NewIdentity) => Promise<void>;
  onSignOut: () => void;
}

/** For an account without encryption keys: makes them, with this browser as the account's first device. */
export function CreateIdentityScreen({
  creds,
  account,
  deviceName,
  password,
  ...props
}: CreateIdentityScreenProps) {
  const text = useText();
  const action = useAction(authErrorText);
  useLeaveGuard(action.busy);
  const create = () =>
    action.run(async () => {
      await props.onCreated(await createIdentityAndRegister(creds, account, deviceName, password));
    });
  return (
    <Form onSubmit={create}>
      <StepHeading title={text("create_title")} sub={text("create_signed_in", { email: account.email })} />
      {/* Without the password, nothing can be locked with it. */}
      <p>{text(password ? "create_body" : "create_body_no_password")}</p>
      <SubmitButton label={text("create_button")} busyLabel={text("create_busy")} action={action} />
      <fieldset className="forms-links" disabled={action.busy}>
        <TextLinkButton label={text("common_use_other_account")} onClick={props.onSignOut} />
      </fieldset>
    </Form>
  );
}
