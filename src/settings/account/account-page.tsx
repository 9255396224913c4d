/** The account itself: who gets in, where it is open, what the service keeps of it, and its end. */
import { useReducer } from "react";
import type { Account } from "../../../contract/accounts/account-records";
import { me } from "../../application/api/account-api";
import { useEngine, useServerFeature } from "../../application/state/engine-context";
import { useOnlineData } from "../../application/ui/data/online-data";
import { PageFrame, PageSection } from "../../application/ui/settings/page-frame";
import { Card } from "../../application/ui/settings/settings-card";
import { CreatorVerificationCard } from "../creators/verification-card";
import { AccountCard } from "./account-card";
import { signInIdentities } from "./account-settings-api";
import { BugReportsCard } from "./bug-reports-card";
import { RecoveryCodesCard } from "./codes/recovery-codes-card";
import { TwoStepCard } from "./codes/two-step-card";
import { DeleteAccountCard } from "./delete-account-card";
import { DownloadDataCard } from "./download-data-card";
import { KeyBackupCard } from "./key-backup-card";
import { LogOutEverywhereCard } from "./log-out-everywhere-card";
import { PasskeysCard } from "./passkeys-card";
import { ChangePasswordCard } from "./password-card";
import { SessionsCard } from "./sessions-card";
import { SignInProvidersCard } from "./sign-in-providers-card";
import { AccountStandingCard } from "./standing-card";

/**
 * The choice rests on the account stored on the device, so it needs no request. The stored address
 * is passed on to have something to show at once.
 */
export default function AccountPage({ title }: { title: string }) {
  const { account } = useEngine().device;
  return account ? <MyAccountPage title={title} knownEmail={account.email} /> : <WithoutAccount />;
}

/** This browser signs in with its key alone. */
function WithoutAccount() {
  return (
    <PageFrame title="Account">
      <Card title="No email account here">
        <p>
          This computer was linked to your account with your phone, before email sign-in existed. It has no
          email or password here.
        </p>
        <p className="muted">
          On your phone, move your account to email sign-in (Vantro asks when you update). Then sign out here
          and sign in with your email to manage your account from this computer.
        </p>
      </Card>
    </PageFrame>
  );
}

/**
 * Gathers what several cards share, namely the address, whether there is a password, and the count
 * of lockouts, and hands it down. The cards report back through callbacks and don't know of each
 * other.
 */
function MyAccountPage({ title, knownEmail }: { title: string; knownEmail: string }) {
  const engine = useEngine();
  const hasTwoStep = useServerFeature("two-step");
  /** Another device may have given the account a new address. */
  const latest = useOnlineData<Pick<Account, "email" | "emailStaysUntil">>(async () => {
    const { account } = await me(engine);
    // The engine hears of the address before the page gets its data, so the stored one is brought
    // up to date even if it was changed elsewhere.
    await engine.accountEmailChanged(account.email);
    return account;
  }, [engine]);
  /** Each time, the other sessions end, and a new password ends the key backup too. */
  const [lockouts, countLockout] = useReducer((count: number) => count + 1, 0);
  // The stored address stands in until the service has answered.
  const email = latest.data?.email ?? knownEmail;
  // Asked for here and not in the providers' card, because the page needs the same answer to
  // decide which other cards to show.
  const ways = useOnlineData(() => signInIdentities(engine), [engine]);
  // Compared with false, so an answer that is still missing counts as having a password. Only a
  // clear no takes the cards for the password, two-step sign-in and recovery codes away.
  const hasPassword = ways.data?.password !== false;
  // Shows the new address without another request and tells the engine as well. The page doesn't
  // wait for the engine, so the card changes at once.
  const changeEmail = (address: string) => {
    latest.replace({ email: address });
    void engine.accountEmailChanged(address);
  };
  // lockouts goes to the two cards whose content ends with a lockout, the key backup and the
  // sessions; a new number makes them read again. Both a changed password and a disconnected
  // provider raise it.
  return (
    <PageFrame title={title}>
      <AccountCard
        email={email}
        emailStaysUntil={latest.data?.emailStaysUntil ?? null}
        onEmailChanged={changeEmail}
      />
      <PageSection title="Password and authentication">
        <SignInProvidersCard ways={ways} onDisconnected={countLockout} />
        {/* Whoever has none reads above how to get one. */}
        {hasPassword && <ChangePasswordCard email={email} onChanged={countLockout} />}
        {hasPassword && hasTwoStep && <TwoStepCard />}
        <PasskeysCard />
        <KeyBackupCard lockouts={lockouts} />
        {hasPassword && <RecoveryCodesCard />}
        <AccountStandingCard />
        <BugReportsCard />
        <CreatorVerificationCard />
      </PageSection>
      <PageSection title="Your data">
        <DownloadDataCard />
      </PageSection>
      <PageSection title="Account">
        <SessionsCard lockouts={lockouts} />
        <LogOutEverywhereCard />
        <DeleteAccountCard email={email} hasPassword={hasPassword} />
      </PageSection>
    </PageFrame>
  );
}
