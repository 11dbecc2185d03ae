// People, and what is sent to them or kept for them: mail, messages, drive files and media.
import { read, write } from "./operation-spec.ts";
import { email, id, listOf, localFile, mediaReference, number, oneOf, record, text } from "./value-rules.ts";

export const MEDIA_TYPES = ["image", "voice", "video", "file"];

const recipients = record({ "emails?": listOf(email), "userids?": listOf(id) });
const paging = { "limit?": number, "cursor?": text };

export const exchangeOperations = [
  write("auth.connect"),
  read("identity.whoami"),
  read("contact.users.search", { keyword: text }),

  read("mail.search", { "keyword?": text, ...paging }),
  read("mail.get", { mail_id: id }),
  write("mail.send", {
    to: recipients,
    "cc?": recipients,
    "bcc?": recipients,
    subject: text,
    content: text,
    "last_mail_id?": id,
    "attachments?": listOf(mediaReference()),
    "inline_images?": listOf(mediaReference({ content_id: text })),
  }),

  read("message.aibot.sessions.list"),
  write("message.aibot.send", {
    chat_id: id,
    msg_type: oneOf("markdown", ...MEDIA_TYPES),
    "content?": text,
    "media_id?": id,
  }),

  read("disk.files.list", { "folder_id?": id, "space_id?": id, ...paging }),
  read("disk.files.search", { keyword: text, ...paging }),
  read("disk.files.get", { file_id: id }),
  read("disk.files.download", { file_id: id }),
  write("disk.files.upload", { file_path: localFile, "file_name?": text, "folder_id?": id }),
  write("disk.files.rename", { file_id: id, new_name: text }),
  write("disk.folders.create", { folder_name: text, "folder_id?": id }),

  read("media.download", { media_id: id }),
  write("media.upload", { file_path: localFile, type: oneOf(...MEDIA_TYPES) }),
];
