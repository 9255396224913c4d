/** The pieces that forms are made of: labelled fields, one main button, and what went wrong beside it. */
import { ArrowLeft, CircleAlert, Info, LoaderCircle } from "lucide-react";
import {
  createContext,
  type FormEvent,
  type InputHTMLAttributes,
  type ReactNode,
  useContext,
  useId,
  useLayoutEffect,
  useRef,
  useState,
} from "react";
import { useSay } from "../../../i18n/one-language";
import { useText } from "../../../i18n/text";
import type { Action } from "../data/action";
import "./forms.css";

export function FormHeading({ title, sub }: { title: string; sub?: string }) {
  return (
    <div className="forms-heading">
      <h2>{title}</h2>
      {sub && <p className="muted">{sub}</p>}
    </div>
  );
}

/** In a low window the end of a long form is out of sight. Whoever is at work elsewhere isn't taken there. */
function bringIntoView(appeared: HTMLElement | null): void {
  const place = appeared?.closest("form, .scroll, [role=dialog]") ?? document.body;
  if (place.contains(document.activeElement) || document.activeElement === document.body)
    appeared?.scrollIntoView({ block: "nearest" });
}

interface ErrorBannerProps {
  text?: string | null;
  /** A button that helps. */
  children?: ReactNode;
}

export function ErrorBanner({ text, children }: ErrorBannerProps) {
  const say = useSay();
  if (!text) return null;
  return (
    <div ref={bringIntoView} className="banner error forms-banner" role="alert">
      <CircleAlert size={16} aria-hidden />
      <span>{say(text)}</span>
      {children}
    </div>
  );
}

export function InfoBanner({ text }: { text?: string | null }) {
  const say = useSay();
  if (!text) return null;
  return (
    <div className="banner forms-banner" role="status">
      <Info size={16} aria-hidden />
      <span>{say(text)}</span>
    </div>
  );
}

interface FormFieldProps {
  /** The control's. The hint's id is the same with "-hint" after it. */
  id: string;
  label: string;
  hint?: string;
  children: ReactNode;
}

export function FormField({ id, label, hint, children }: FormFieldProps) {
  return (
    <div className="field">
      <label htmlFor={id}>{label}</label>
      {children}
      {hint && (
        <p id={`${id}-hint`} className="field-hint">
          {hint}
        </p>
      )}
    </div>
  );
}

/** More than any address has. A field with no end takes seconds for each key. */
const LONGEST_LINE = 4096;

export interface TextFieldProps extends Omit<InputHTMLAttributes<HTMLInputElement>, "value" | "autoFocus"> {
  label: string;
  hint?: string;
  value: string;
  onValue: (value: string) => void;
  /** The step's first field, ready to type in. */
  first?: boolean;
  /** Why the text can't be sent as it is. It stands in the hint's place. */
  problem?: string | null;
  /** The form says why, but only once somebody tries to send it. */
  isWrong?: boolean;
}

/** Whether somebody has tried to send the form. */
const Tried = createContext(false);

/** A labelled line of text. */
export function TextField(props: TextFieldProps) {
  const { label, hint, value, onValue, first, problem, isWrong = false, ...input } = props;
  const id = useId();
  const isTried = useContext(Tried);
  const note = useSay()(problem ?? hint ?? "");
  const field = useRef<HTMLInputElement>(null);
  useLayoutEffect(() => field.current?.setCustomValidity(problem ?? ""), [problem]);
  // Whoever opens a step came to fill it in.
  const isFirst = useRef(first);
  useLayoutEffect(() => {
    if (isFirst.current) field.current?.focus();
  }, []);
  return (
    <FormField id={id} label={label} hint={note}>
      <input
        ref={field}
        // A dialog would put the focus on its cross.
        data-autofocus={first || undefined}
        maxLength={LONGEST_LINE}
        {...input}
        id={id}
        className="input"
        aria-describedby={note ? `${id}-hint` : undefined}
        aria-invalid={problem || (isWrong && isTried) ? true : undefined}
        data-wrong={isWrong || undefined}
        value={value}
        // Some password managers change the value in a way that React doesn't count as a change.
        onInput={(event) => onValue(event.currentTarget.value)}
        onChange={(event) => onValue(event.target.value)}
      />
    </FormField>
  );
}

/** Tells password managers whose password a form asks for when the address isn't among its fields. */
export function HiddenUsername({ email }: { email: string }) {
  return (
    <input
      type="email"
      className="visually-hidden"
      autoComplete="username"
      tabIndex={-1}
      aria-hidden
      readOnly
      value={email}
    />
  );
}

/** Where a field says why its text can't be sent, the user is led there instead; where the form says it, as well. */
export function submitForm(event: FormEvent<HTMLFormElement>, submit: () => void): void {
  event.preventDefault();
  const inputs = [...event.currentTarget.querySelectorAll("input")];
  const refused = inputs.find(({ validity }) => validity.customError);
  if (!refused) submit();
  (refused ?? inputs.find(({ dataset }) => dataset.wrong))?.focus();
}

interface FormProps {
  onSubmit: () => void;
  /** Tells tests and styles which step this is. */
  step?: string;
  children: ReactNode;
}

/** Enter in any field submits it; the rules for what was typed are the screen's own. */
export function Form({ onSubmit, step, children }: FormProps) {
  const [isTried, setTried] = useState(false);
  return (
    <form
      className="forms-step"
      data-auth-step={step}
      noValidate
      onSubmit={(event) => {
        setTried(true);
        submitForm(event, onSubmit);
      }}
    >
      <Tried value={isTried}>{children}</Tried>
    </form>
  );
}

interface SubmitButtonProps {
  label: string;
  busyLabel: string;
  action: Pick<Action, "busy" | "error">;
  /** Something is still to be filled in. */
  disabled?: boolean;
  /** A button beside what went wrong. */
  help?: ReactNode;
}

/** The step's one main button, and under it what went wrong. */
export function SubmitButton({ label, busyLabel, action, disabled = false, help }: SubmitButtonProps) {
  return (
    <div className="forms-submit">
      <button type="submit" className="button large wide" disabled={disabled || action.busy}>
        {action.busy && <LoaderCircle className="forms-spinner" size={16} aria-hidden />}
        {action.busy ? busyLabel : label}
      </button>
      <ErrorBanner text={action.error}>{help}</ErrorBanner>
    </div>
  );
}

interface BackButtonProps {
  onClick: () => void;
  label?: string;
  disabled?: boolean;
}

export function BackButton({ onClick, label, disabled = false }: BackButtonProps) {
  const text = useText();
  return (
    <button type="button" className="button plain small forms-back" disabled={disabled} onClick={onClick}>
      <ArrowLeft className="turns" size={16} aria-hidden />
      {label ?? text("common_back")}
    </button>
  );
}

export function TextLinkButton({ onClick, label }: { onClick: () => void; label: string }) {
  return (
    <button type="button" className="link-button" onClick={onClick}>
      {label}
    </button>
  );
}
