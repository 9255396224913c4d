import { useEffect, useState } from "react";

export type NoticePermission = NotificationPermission | "unsupported";

function noticePermission(): NoticePermission {
  return "Notification" in window ? Notification.permission : "unsupported";
}

/** Follows what the user allows elsewhere: in the browser's own settings, or in those of the desktop app. */
export function useNoticePermission(): NoticePermission {
  const [permission, setPermission] = useState(noticePermission);
  useEffect(() => {
    const over = new AbortController();
    const { signal } = over;
    const look = () => setPermission(noticePermission());
    void navigator.permissions?.query({ name: "notifications" }).then(
      (status) => status.addEventListener("change", look, { signal }),
      () => {},
    );
    return () => over.abort();
  }, []);
  return permission;
}
