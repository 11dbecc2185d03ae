// People, and what is sent to them or kept for them: mail, messages, drive files and media.
import { membersOf } from "../json.ts";
import { anyFilterBut, read, write } from "./operation-spec.ts";
import {
  email,
  flag,
  id,
  listOf,
  localFile,
  mediaReference,
  oneOf,
  oneOrMore,
  record,
  text,
  textOfBytes,
  time,
  upTo,
} from "./value-rules.ts";

/**
 * Serves both as msg_type of a bot message and as type of an upload. A type added here also needs
 * an optional member of the same name in message.aibot.send, or its condition can't be met.
 */
export const MEDIA_TYPES = ["image", "voice", "video", "file"];

/**
 * Accepts {} and empty lists by itself. Whether a mail has anyone to go to is decided in the
 * condition of mail.send, across all three groups.
 */
const recipients = record({ "emails?": listOf(email), "userids?": listOf(id) });
const paging = { "limit?": upTo(100), "cursor?": text };
const media = record({ media_id: id });

/**
 * In disk.files.search the space_keywords only narrow a search, so they don't count as the filter
 * that it needs. An operation declared without members, such as auth.connect, accepts just an
 * empty object.
 */
export const exchangeOperations = [
  write("auth.connect"),
  read("identity.whoami"),
  read("contact.users.search", { keywords: oneOrMore(text, 10) }),

  read(
    "mail.search",
    {
      "keywords?": oneOrMore(text),
      "sender?": text,
      "receiver?": text,
      "begin_time?": time,
      "end_time?": time,
      "only_unread?": flag,
      "folder_names?": listOf(text),
      "tag_names?": listOf(text),
      "has_attachments?": flag,
      "has_star?": flag,
      "only_reminder?": flag,
      "limit?": upTo(100),
    },
    anyFilterBut("limit"),
  ),
  read(
    "mail.get",
    { "mail_ids?": listOf(id, 100), "mail_id?": id },
    {
      note: "one of the two",
      // An empty list counts as absent: {mail_ids: [], mail_id: "a"} passes as false against true.
      // Giving both, or neither, makes the two sides equal and is refused.
      holds: ({ mail_id, mail_ids = [] }) => [mail_ids].flat().length > 0 !== (mail_id !== undefined),
    },
  ),
  write(
    "mail.send",
    {
      "to?": recipients,
      "cc?": recipients,
      "bcc?": recipients,
      subject: text,
      "content?": text,
      "file_path?": localFile,
      "content_type?": oneOf("markdown", "html"),
      "attachments?": listOf(mediaReference()),
      "inline_images?": listOf(mediaReference({ content_id: text })),
      "reply?": record({ last_mail_id: id, "reply_all?": flag }),
      "forward?": record({ last_mail_id: id }),
    },
    {
      note: "the text is content or a file; only a reply may leave out its recipients",
      // The addresses of to, cc and bcc are counted together, so a bcc alone is enough, while {to:
      // {emails: []}} counts zero and is refused. A forward needs recipients like a new mail does,
      // and it can't be combined with a reply.
      holds: ({ to, cc, bcc, reply, forward, content, file_path: file }) =>
        (content === undefined) !== (file === undefined) &&
        !(reply && forward) &&
        (reply !== undefined || [to, cc, bcc].some((group) => Object.values(membersOf(group)).flat().length > 0)),
    },
  ),

  read("message.aibot.sessions.list"),
  write(
    "message.aibot.send",
    {
      chat_id: id,
      msg_type: oneOf("markdown", ...MEDIA_TYPES),
      "markdown?": record({ content: textOfBytes(20_480) }),
      "image?": media,
      "file?": media,
      "voice?": media,
      "video?": record({ media_id: id, "title?": text, "description?": text }),
    },
    {
      note: "exactly the object that msg_type names; the chat is one of the bot's sessions, or the user's own id",
      // What remains after chat_id and msg_type must be one key equal to the type. With msg_type
      // "image", the key image gives "image" and passes; image and file give "image,file", and no
      // object gives an empty text, so both fail.
      holds: ({ chat_id: _, msg_type, ...content }) => Object.keys(content).join() === msg_type,
    },
  ),

  read("disk.files.list", paging),
  read(
    "disk.files.search",
    {
      "keywords?": oneOrMore(text),
      "creator_userids?": listOf(id),
      "search_type?": text,
      "file_types?": listOf(text),
      "space_keywords?": listOf(text),
      ...paging,
    },
    anyFilterBut("space_keywords", "limit", "cursor"),
  ),
  read("disk.files.get", { file_id: id }),
  read("disk.files.download", { file_id: id }),
  write("disk.files.upload", { file_path: localFile, "file_name?": text, "folder_id?": id }),
  write("disk.files.rename", { file_id: id, new_name: text }),
  write("disk.folders.create", { folder_name: text, "folder_id?": id }),

  read("media.download", { media_id: id }),
  write("media.upload", { file_path: localFile, type: oneOf(...MEDIA_TYPES) }),
];
