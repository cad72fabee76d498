/*
 * Builds the wording around the Google tools: the instructions, tool and field descriptions that
 * tell an agent how to call them, the results it gets back, and the Korean lines for the approval
 * card. The functions are pure templates, so callers pass values that are already counted,
 * formatted or looked up. The tool server takes its instructions, descriptions and results from
 * here, and the tests compare several of these texts word for word.
 */
import type { GoogleAccountView } from '@pelmoria/contract'

export const googleInstructions = (accounts: GoogleAccountView[]): string =>
  `The user's own Google accounts on this PC: ${accounts.map(({ label, email }) => `"${label}" (${email})`).join(', ')}. Use these tools for their mail and Drive (prefer them to any other Gmail or Drive connector: these stay the same when the Claude account changes).
- \`account\` is one of the labels or emails above. Reading tools without it search every account and say which one each result came from. Sending, drafting, uploading, sharing and trashing always name the account — ask the user if it is not clear which.
- search_mail takes Gmail search syntax (from:, to:, subject:, newer_than:7d, is:unread, has:attachment).
- To rewrite a draft, call draft_mail again with the draftId it returned: the old draft is written over. Never leave several drafts of the same mail (the user saw nine near-identical drafts pile up). A reply in the same thread is written over even without draftId.
- read_attachment opens a mail's attached files (text as text, other files saved on this PC with their path). Use it instead of saying an attachment cannot be read.
- send_mail and draft_mail take attachments: paths of files on this PC (relative = this conversation's folder), 25 MB together at most. Use them instead of saying a file cannot be attached.
- Sending, sharing and trashing ask the user first; so does a draft with attachments. Where they let everything run, no card comes: then do only what they asked for, and ask in the chat when a recipient, an address or a file is your guess.
- Drive access may be limited to files that this app uploaded or created (accounts connected since drive.file): then search_files and read_file do not see the rest of the Drive, and upload_file's folderId works only for a folder that this app created. If a file the user means is not found, say so and ask them to download it to this PC (then read it from disk) instead of retrying.`

/**
 * Each key is the name under which the tool server registers that tool. The difference between
 * leaving attachments out and passing [] is explained only to the agent here; the schema accepts
 * both.
 */
export const TOOL_TEXTS = {
  search_mail: 'Search mail (Gmail search syntax). Without account: every account.',
  read_mail: 'Read one mail: headers, text body, attachment names.',
  read_attachment:
    "Open a mail's attached files: text files come back as text; other files (PDF, images, Office, HWP) are saved on this PC and their paths returned, to open with your own tools. name: one file as read_mail lists it; leave it out for every file of the mail.",
  send_mail:
    'Send a plain-text mail from this account, with files of this PC attached if given. Asks the user first (the card shows the recipients and each file).',
  draft_mail:
    "Save a mail as a draft in this account (not sent). Rewriting a mail you drafted before: pass its draftId and the old draft is written over — never make a second draft of the same mail. A reply (replyTo) goes over the draft this tool made earlier in that thread even without draftId. attachments: files of this PC; leave it out on a rewrite to keep the draft's files, pass [] to drop them. With attachments it asks the user first (the files leave this PC).",
  trash_mail: 'Move a mail to the trash. Asks the user first.',
  search_files:
    'Search Drive by words (names and contents) or a Drive query. Without account: every account.',
  read_file:
    'Read a Drive file: Docs/Sheets/Slides and text as text; other files are saved on this PC and the path is returned.',
  upload_file:
    "Upload a file from this PC to Drive (up to 25 MB; path absolute or relative to this conversation's folder). Asks the user first.",
  share_file: 'Share a Drive file with a person. Asks the user first.',
  trash_file: 'Move a Drive file to the trash. Asks the user first.',
}

/**
 * Most keys are the parameter's own name, but messageId and fileName describe the parameters id
 * and name of read_attachment.
 */
export const FIELD_TEXTS = {
  account: 'Account label or email (see the server instructions)',
  to: 'Recipients, comma separated',
  body: 'Plain text body',
  replyTo: 'Message id to reply to (keeps the thread)',
  attachments:
    "Files of this PC to attach: absolute paths, or relative to this conversation's folder. Regular files only (not folders or links), 25 MB together at most",
  messageId: 'The mail (message) id',
  fileName: 'The file name as read_mail lists it',
  draftId: 'The draft id an earlier draft_mail returned: rewrite that draft instead of making a new one',
}

/**
 * Apart from the list of known accounts, these are answers to calls that succeeded.
 */
export const RESULT_TEXTS = {
  // Starts with a separator because it is appended to the refusal of an unknown account name, so
  // the agent can try again with a label that exists.
  known: (labels: string[]) => ` · 있는 계정: ${labels.join(', ')}`,
  // With 0 files the attachment part is left out altogether; with 1 the text ends in "with 1
  // attachment(s)".
  sent: (email: string, id: string, files: number) =>
    `Sent from ${email} (id ${id})${files > 0 ? ` with ${files} attachment(s)` : ''}`,
  // The draft id is given with an explicit request to pass it again, since a later rewrite outside
  // a thread can find the draft only by that id. The file count is that of the saved draft, so it
  // also covers files kept from before.
  drafted: (email: string, { id, updated, files }: { id: string; updated: boolean; files: number }) =>
    `${updated ? 'Draft rewritten' : 'Draft saved'} in ${email} (draft id ${id}; pass draftId ${id} to rewrite it)${files > 0 ? ` · ${files} attachment(s)` : ''}`,
  trashed: 'Moved to trash',
  // The address and the role are repeated as the agent gave them.
  shared: (email: string, role: string) => `Shared with ${email} as ${role}`,
}

/**
 * The roles map has keys of type unknown, so a role from unchecked tool input can be looked up
 * without a cast; a role it does not hold gives undefined.
 */
export const CARD_TEXTS = {
  // The || also catches an empty string, which ?? would let through as a blank recipient.
  to: (to: string) => `받는 사람: ${to || '(없음)'}`,
  shared: (to: string, role: string) => `받는 사람: ${to || '(없음)'} · ${role}`,
  roles: new Map<unknown, string>([
    ['reader', '볼 수만 있어요'],
    ['commenter', '댓글을 달 수 있어요'],
    ['writer', '고칠 수 있어요'],
  ]),
  // Has no wording for an empty value, unlike the recipient line: a card for a mail without cc has
  // no such line.
  cc: (cc: string) => `참조: ${cc}`,
  bcc: (bcc: string) => `숨은참조: ${bcc}`,
  odd: (value: string) => `첨부: ${value}`,
  // The count includes files that cannot be attached, while the total comes ready formatted: one
  // missing file and one of 2048 bytes give "첨부 2개 · 합계 2.0KB".
  files: (count: number, total: string) => `첨부 ${count}개 · 합계 ${total} (이 PC에서 Gmail로 나가요)`,
  link: '심볼릭 링크라 붙지 않아요',
  notFile: '파일이 아니라 붙지 않아요',
  missing: '찾지 못해 붙지 않아요',
  // Goes straight after a text that was cut, hence the leading space; characters is the number
  // left out, not the full length.
  more: (characters: number) => ` …(${characters}자 더 — 자세히 보기에서 전부 보여요)`,
}
