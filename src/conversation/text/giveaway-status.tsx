/** How long a giveaway goes on, or who has won it. */
import { useEffect, useState } from "react";
import { ensureUsers } from "../../application/engine/connection/people";
import { giveawayCountdown, giveawayTickMs } from "../../application/messages/rich/bot-fields";
import type { Giveaway } from "../../application/messages/rich-content";
import { shallowEqual, useAppState, useEngine } from "../../application/state/engine-context";
import { formatClockTime, formatDate, LATEST_TIME } from "../../i18n/dates";

export function GiveawayStatus({ giveaway }: { giveaway: Giveaway }) {
  const { ended, endsAt, winners, winnerIds } = giveaway;
  return (
    <p className="rich-post-giveaway">
      {ended ? (
        <Winners ids={winnerIds} />
      ) : (
        <>
          Ends in <Countdown endsAt={endsAt} title={formatEnd(endsAt)} /> · {winners}{" "}
          {winners === 1 ? "winner" : "winners"} · react 🎉 to enter
        </>
      )}
    </p>
  );
}

function formatEnd(time: number): string | undefined {
  return time > LATEST_TIME ? undefined : `${formatDate(time)}, ${formatClockTime(time)}`;
}

function Countdown({ endsAt, title }: { endsAt: number; title: string | undefined }) {
  const now = useTickingNow(endsAt);
  return <strong title={title}>{giveawayCountdown(endsAt, now)}</strong>;
}

/** The present, as often as the time that is left reads otherwise. */
function useTickingNow(endsAt: number): number {
  const [now, setNow] = useState(Date.now);
  useEffect(() => {
    if (now >= endsAt) return;
    const timer = setTimeout(() => setNow(Date.now()), giveawayTickMs(endsAt, now));
    return () => clearTimeout(timer);
  }, [endsAt, now]);
  return now;
}

function Winners({ ids }: { ids: readonly string[] }) {
  const engine = useEngine();
  const names = useAppState(
    ({ users, me }) =>
      ids.map((id) => (id === me?.userId ? me.displayName : users[id]?.displayName) ?? "someone"),
    shallowEqual,
  );
  useEffect(() => void ensureUsers(engine, ids), [engine, ids]);
  if (names.length === 0) return "Ended · nobody entered";
  return (
    <>
      Ended · {names.length === 1 ? "Winner" : "Winners"}: <strong>{names.join(", ")}</strong>
    </>
  );
}
