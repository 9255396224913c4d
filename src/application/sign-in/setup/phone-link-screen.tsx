/** Lets a phone that is set up already approve this browser: by a code, and by comparing this browser's key. */
import { type ReactNode, useId } from "react";
import { useText } from "../../../i18n/text";
import { CopyButton } from "../../ui/copy";
import type { SetupWayProps } from "./setup-way";
import { type PhoneLink, usePhoneLink } from "./use-phone-link";
import "./phone-link-screen.css";

const LINK_CODE_SPLIT = 5;

export function PhoneLinkScreen(props: SetupWayProps) {
  const { link, startAgain } = usePhoneLink(props);
  const Steps = window.vantroDesktop ? DesktopSteps : BrowserSteps;
  return <Steps link={link} startAgain={startAgain} />;
}

interface StepsProps {
  link: PhoneLink;
  startAgain: () => void;
}

function DesktopSteps({ link, startAgain }: StepsProps) {
  const text = useText();
  const checkId = useId();
  return (
    <div className="phone-link-screen">
      <p>
        {text("phone_step_open")} · {text("phone_step_open_sub")}
      </p>
      {link.phase === "waiting" ? (
        <>
          <div className="phone-link-screen-code-row">
            <LinkCode code={link.code} />
            <CopyButton text={link.code} />
          </div>
          <div className="phone-link-screen-check">
            <strong id={checkId}>{text("phone_step_check")}</strong>
            <p className="muted">{text("phone_step_check_sub")}</p>
            <figure className="phone-link-screen-key" aria-labelledby={checkId}>
              {link.fingerprint}
            </figure>
          </div>
          <p className="phone-link-screen-status" role="status">
            {text("phone_waiting")}
          </p>
        </>
      ) : link.phase === "expired" || link.phase === "error" ? (
        <EndedLink link={link} tone="warning" startAgain={startAgain} />
      ) : (
        <p className="phone-link-screen-status" role="status">
          {text(link.phase === "finishing" ? "phone_finishing" : "setup_checking")}
        </p>
      )}
    </div>
  );
}

function BrowserSteps({ link, startAgain }: StepsProps) {
  const text = useText();
  const status =
    link.phase === "finishing"
      ? text("phone_finishing")
      : link.phase === "waiting"
        ? text("phone_waiting")
        : "";
  return (
    <ol className="phone-link-screen phone-link-screen-steps">
      <PhoneStep title={text("phone_step_open")}>
        <p className="muted">{text("phone_step_open_sub")}</p>
      </PhoneStep>
      <PhoneStep title={text("phone_step_code")}>
        {link.phase === "waiting" ? (
          <LinkCode code={link.code} />
        ) : link.phase === "expired" || link.phase === "error" ? (
          <EndedLink
            link={link}
            tone={link.phase === "error" ? "error" : "warning"}
            startAgain={startAgain}
          />
        ) : (
          <div className="phone-link-screen-code skeleton" aria-busy />
        )}
      </PhoneStep>
      <PhoneStep title={text("phone_step_check")}>
        <p className="muted">{text("phone_step_check_sub")}</p>
        <figure className="phone-link-screen-key" aria-label="Device key">
          {link.phase === "waiting" ? link.fingerprint : "····· ····· ····· ····· ····· ·····"}
        </figure>
        <p className="phone-link-screen-status" role="status">
          {status}
        </p>
      </PhoneStep>
    </ol>
  );
}

function PhoneStep({ title, children }: { title: string; children: ReactNode }) {
  return (
    <li>
      <strong>{title}</strong>
      {children}
    </li>
  );
}

/** Screen readers spell it, because nobody can type what is read as a word. */
function LinkCode({ code }: { code: string }) {
  return (
    <span className="phone-link-screen-code" role="img" aria-label={`Link code ${[...code].join(" ")}`}>
      {code.slice(0, LINK_CODE_SPLIT)} {code.slice(LINK_CODE_SPLIT)}
    </span>
  );
}

interface EndedLinkProps {
  link: Extract<PhoneLink, { phase: "error" | "expired" | "starting" | "finishing" }>;
  tone: "warning" | "error";
  startAgain: () => void;
}

function EndedLink({ link, tone, startAgain }: EndedLinkProps) {
  const text = useText();
  return (
    <div className={`banner ${tone} forms-banner`} role="alert">
      <span>{link.phase === "error" ? link.message : text("phone_expired")}</span>
      <button type="button" className="button secondary small" onClick={startAgain}>
        {text("phone_new_code")}
      </button>
    </div>
  );
}
