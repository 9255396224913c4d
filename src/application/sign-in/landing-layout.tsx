/** The frame of every signed-out screen: brand, language, a glimpse of the app, and one card for the present step. */
import { type ReactNode, useId } from "react";
import { WEB_SITE } from "../../../contract/deployment";
import { useText } from "../../i18n/text";
import { LanguagePicker } from "../preferences/language-picker";
import { BrandMark } from "../ui/pictures/brand-mark";
import { LandingPreview } from "./landing-preview";
import "./landing-layout.css";

/**
 * The hero and the card are siblings: `children`, the present step, lands only in the card inside
 * `main`, so a change of step leaves the hero's markup as it is. The hero's only heading is
 * visually hidden, because the preview beside it is hidden from assistive technology and would
 * leave the section without a name.
 */
export function LandingLayout({ children }: { children: ReactNode }) {
  const text = useText();
  // Ties the section's `aria-labelledby` to the `h1`. A generated id can't clash with another id
  // on the page, as a fixed one could.
  const headingId = useId();
  return (
    <div className="landing">
      <header className="landing-header">
        <span className="landing-brand">
          <BrandMark size={34} />
          <strong>Vantro</strong>
        </span>
        <LanguagePicker />
      </header>
      <section className="landing-hero" aria-labelledby={headingId}>
        <h1 id={headingId} className="visually-hidden">
          Vantro: {text("hero_c_title_1")} {text("hero_c_title_2")}
        </h1>
        <LandingPreview />
      </section>
      <main className="landing-main">
        <div className="card landing-card">{children}</div>
      </main>
      <footer className="landing-footer">
        <span>Vantro by Tesselwork</span>
        <a href={`${WEB_SITE}/legal/terms`} target="_blank" rel="noreferrer">
          {text("landing_terms")}
        </a>
        <a href={`${WEB_SITE}/legal/privacy`} target="_blank" rel="noreferrer">
          {text("landing_privacy")}
        </a>
      </footer>
    </div>
  );
}
