/** A few fields in a card, with their buttons below them. */
import { CircleCheck } from "lucide-react";
import type { ReactNode } from "react";
import { submitForm } from "../../application/ui/forms/forms";
import "./card-form.css";

interface CardFormProps {
  onSubmit: () => void;
  children: ReactNode;
}

export function CardForm({ onSubmit, children }: CardFormProps) {
  return (
    <form className="card-form" noValidate onSubmit={(event) => submitForm(event, onSubmit)}>
      {children}
    </form>
  );
}

/** Says that it worked. */
export function Done({ text }: { text: string }) {
  return (
    <p className="banner success card-form-done" role="status">
      <CircleCheck size={16} aria-hidden />
      {text}
    </p>
  );
}
