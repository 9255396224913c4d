/*
 * Lists the ways to earn Embers, each with what it pays and how it stands today. What it pays
 * comes mostly from the shared EMBER_RATES, and how it stands from the points record that
 * WaysToEarn is given. Whether today's visit counts is worked out from the history, and the streak
 * is drawn as a row of marks.
 */
import { CalendarCheck, Flame, type LucideIcon, MessageCircle, UserRoundPlus } from "lucide-react";
import type { ReactNode } from "react";
import { EMBER_RATES } from "../../../contract/accounts/ember-rates";
import { DAY_MS } from "../../../contract/time/durations";
import { Card } from "../../application/ui/settings/settings-card";
import { pluralize } from "../../i18n/pluralize";
import { streakDaysLit } from "./point-texts";
import type { PointsRecord } from "./points-api";
import "./ways-to-earn.css";

/**
 * The sentences below are built from these, so a changed rate changes them too. The daily chat cap
 * and the monthly invite limit come with the points record instead.
 */
const { visit, chatPoints, chatMinutes, streak: streakBonus, streakDays, invite, inviteDays } = EMBER_RATES;

export function isVisitCounted({ history, resetsAt }: Pick<PointsRecord, "history" | "resetsAt">): boolean {
  // The record says when the day ends, so its start is one day's length earlier. With an end at 10
  // days, a visit at exactly 9 days counts and one a millisecond before doesn't. An empty history
  // means not counted.
  return history.some(({ kind, at }) => kind === "visit" && at >= resetsAt - DAY_MS);
}

export function WaysToEarn({ points }: { points: PointsRecord }) {
  // The cap is used twice, in the rule and in today's count, so both name the same number.
  const { chatMinutesToday, chatPointsToday, chatDailyCap, streak, invites } = points;
  const { credited, pending, creditedThisMonth, monthlyLimit } = invites;
  return (
    <Card title="Ways to earn">
      <ul className="ways-to-earn">
        <EarnWay
          Icon={CalendarCheck}
          title="Daily visit"
          pays={`+${visit} the first time you open Vantro each day (UTC)`}
          now={isVisitCounted(points) ? "Counted today" : "Not counted yet today"}
        />
        <EarnWay
          Icon={MessageCircle}
          title="Chatting"
          pays={`+${chatPoints} for every ${chatMinutes} minutes you send messages, up to ${chatDailyCap} a day`}
          now={`${pluralize(chatMinutesToday, "active minute")} today · ${chatPointsToday} of ${chatDailyCap} Embers`}
        />
        <EarnWay
          Icon={Flame}
          title={`${streakDays}-day streak`}
          pays={`+${streakBonus} every ${streakDays}th day in a row you visit`}
          now={<StreakTrack streak={streak} />}
        />
        <EarnWay
          Icon={UserRoundPlus}
          title="Invites"
          pays={`+${invite} when someone joins a community through your invite and stays ${inviteDays} days, up to ${monthlyLimit} a month`}
          now={`${credited} paid · ${pending} waiting · ${creditedThisMonth} of ${monthlyLimit} this month`}
        />
      </ul>
    </Card>
  );
}

/**
 * One row: the rule in words, then today's standing, which may be an element, as the streak's
 * marks are.
 */
interface EarnWayProps {
  Icon: LucideIcon;
  title: string;
  pays: string;
  /** How it stands today. */
  now: ReactNode;
}

function EarnWay({ Icon, title, pays, now }: EarnWayProps) {
  return (
    <li>
      <Icon size={18} aria-hidden />
      <div>
        <strong>{title}</strong>
        <p className="faint">{pays}</p>
        <div className="ways-to-earn-now">{now}</div>
      </div>
    </li>
  );
}

function StreakTrack({ streak }: { streak: number }) {
  // The marks start again each week while the label and the text keep the whole streak: at 8 days
  // one of seven marks is lit, and it still says 8 days.
  const lit = streakDaysLit(streak);
  return (
    <>
      <span className="ways-to-earn-track" role="img" aria-label={`${streak}-day streak`}>
        {Array.from({ length: streakDays }, (_, day) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the days of a week, which never change places
          <span key={day} className={day < lit ? "lit" : undefined} />
        ))}
      </span>
      {pluralize(streak, "day")}
    </>
  );
}
