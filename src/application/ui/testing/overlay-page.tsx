/** A bare page of dialogs and menus, on which a real browser shows where they open and where the focus goes. */
import { useState } from "react";
import { createRoot } from "react-dom/client";
import "../../../styles/main.css";
import { fitImageToJpeg } from "../../../media/pictures/fit-image";
import { ModalDialog } from "../dialogs/dialog";
import { contextMenuHandlers, type MenuEntry, PopupMenu, useMenuAnchor } from "../menus/menu";

function OverlayPage() {
  const menu = useMenuAnchor();
  const [dialog, setDialog] = useState<"plain" | "near" | null>(null);
  const [muted, setMuted] = useState(false);
  const [log, setLog] = useState("");
  const entries: MenuEntry[] = [
    { label: "Rename", onSelect: () => setDialog("plain") },
    { label: "Gone", disabled: true },
    {
      label: "More",
      submenu: [
        { label: "Muted", toggle: true, checked: muted, onSelect: () => setMuted(!muted) },
        { label: "Copy", onSelect: () => setLog((old) => `${old} copied`) },
      ],
    },
    { label: "Leave", danger: true, onSelect: () => setLog((old) => `${old} left`) },
  ];
  return (
    <>
      <button type="button" onClick={(event) => menu.open(event.currentTarget)}>
        Menu
      </button>
      <button type="button" onClick={() => setDialog("near")}>
        Profile
      </button>
      <output>{log}</output>
      <div {...contextMenuHandlers(menu.openAt)}>
        <p>Row</p>
        {dialog && <SampleDialog near={dialog === "near"} onClose={() => setDialog(null)} />}
      </div>
      {menu.anchor && (
        <PopupMenu
          anchor={menu.anchor}
          point={menu.point}
          entries={entries}
          label="Sample"
          align="end"
          onClose={menu.close}
          onDone={menu.close}
        />
      )}
    </>
  );
}

function SampleDialog({ near, onClose }: { near: boolean; onClose: () => void }) {
  const [asking, setAsking] = useState(false);
  return (
    <ModalDialog title="Sample dialog" onClose={onClose} near={near ? { x: 1000, y: 700 } : undefined}>
      <input aria-label="Name" />
      <select className="select" aria-label="Size">
        <option>Small</option>
        <option>Large</option>
      </select>
      <p>Some words</p>
      <button type="button" onClick={() => setAsking(true)}>
        Delete
      </button>
      {asking && (
        <ModalDialog title="Sure?" onClose={() => setAsking(false)}>
          <button type="button" onClick={onClose}>
            Yes
          </button>
        </ModalDialog>
      )}
    </ModalDialog>
  );
}

// A picture can't be encoded outside a browser either.
Object.assign(window, { fitImageToJpeg });

const container = document.createElement("div");
document.body.append(container);
createRoot(container).render(<OverlayPage />);
