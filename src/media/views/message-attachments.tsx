/** The files of a message: photos together, everything else one by one. */
import type { ComponentType } from "react";
import type { AttachmentRef } from "../../../contract/messages/attachment-ref";
import { VoiceMessage } from "../voice/voice-message";
import { Album } from "./album";
import { type AttachmentKind, attachmentKind } from "./attachment-kinds";
import { FileAttachment } from "./file-attachment";
import { ImageAttachment } from "./image-attachment";
import { PlayableAttachment } from "./playable-attachment";

/**
 * The record's type asks for a view for each kind, so a new kind doesn't compile until it has one
 * here.
 */
const VIEWS: Readonly<Record<AttachmentKind, ComponentType<{ file: AttachmentRef }>>> = {
  voice: VoiceMessage,
  image: ImageAttachment,
  video: PlayableAttachment,
  audio: PlayableAttachment,
  file: FileAttachment,
};

export function Attachment({ file }: { file: AttachmentRef }) {
  const View = VIEWS[attachmentKind(file)];
  return <View file={file} />;
}

export function MessageAttachments({ files }: { files: readonly AttachmentRef[] }) {
  const images = files.filter((file) => attachmentKind(file) === "image");
  // A single photo is no album and stays in its place among the other files.
  const isAlbum = images.length > 1;
  // Two photos and a document give an album of two with the document below it; one photo and a
  // document are shown one by one in the order of the message.
  const single = isAlbum ? files.filter((file) => !images.includes(file)) : files;
  return (
    <>
      {isAlbum && <Album items={images} />}
      {single.map((file) => (
        <Attachment key={file.id} file={file} />
      ))}
    </>
  );
}
