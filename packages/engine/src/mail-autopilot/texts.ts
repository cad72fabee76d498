/*
 * Holds the wording of the mail autopilot, as fixed strings and as functions that fill in names,
 * counts and details of a mail. Senders, subjects and summaries pass through `line` first, so each
 * stays on the line it was given.
 */
import { DRAFT_MAX, MAIL_TONE_MAX, type MailItem } from '@pelmoria/contract'

/** The prefix of the Gmail label that reserves an account for one PC. The PC's id follows. */
export const LABEL_PREFIX = 'pelmoria/autopilot-'

/** A value from a mail on one line, so that it cannot imitate our own lines. */
export const line = (value: string | null): string =>
  (value ?? '').replace(/[^ -~\x80-\u2027\u202a-\uffff]+/g, ' ').trim()

const about = (label: string, item: MailItem) => `메일 '${label}' · ${line(item.subject)}`

export const MAIL_COPY = {
  noAccount: '그 구글 계정을 찾지 못했어요',
  badCap: '하루 상한은 1에서 500 사이의 숫자로 적어 주세요',
  badTone: `답장 말투는 ${MAIL_TONE_MAX}자까지예요`,
  // The name is put behind the prefix again, so that the person can look for exactly this label in
  // Gmail.
  otherPc: (name: string) =>
    `다른 PC(${name})에서 켜져 있어요 · 그 PC에서 끄거나, Gmail에서 '${LABEL_PREFIX}${name}' 라벨을 지운 뒤 다시 켜 주세요`,
  labelGone: (label: string) =>
    `메일 '${label}': 이 PC 표시 라벨이 Gmail에서 지워졌거나 다른 PC에서 켜져서, 이 PC에서는 새 메일 먼저 읽기를 껐어요`,
  notTakenOver: (label: string, why: string) =>
    `메일 '${label}': 새 메일 먼저 읽기를 이 PC로 옮기지 못했어요 · ${why} · 나중에 설정에서 켜 주세요`,
  capped: (label: string, cap: number) => `메일 '${label}': 오늘 ${cap}통을 넘어 나머지는 읽지 않았어요`,
  // Empty counts make the `&&` yield an empty string, so the dash disappears with them: 3 and ''
  // give '새 메일 3통'.
  digestHead: (n: number, counts: string) => `새 메일 ${n}통${counts && ` — ${counts}`}`,
  digestMail: (label: string, item: MailItem) =>
    `· [${line(label)}] ${line(item.from)} — ${line(item.subject)}`,
  digestRest: (n: number) => `… 외 ${n}통`,
  unread: (n: number) => `읽지 못한 메일 ${n}통`,
  readerSignedOut:
    'Claude 로그인이 풀려서 새 메일을 읽지 못하고 있어요 · 다시 로그인하면 그동안 온 메일도 읽어요',

  noItem: '그 메일을 찾지 못했어요',
  badBody: `답장은 ${DRAFT_MAX}자까지예요`,
  notDrafted: '답장 초안이 있는 메일만 고칠 수 있어요',
  stale: '그 사이 초안이 바뀌었어요 · 새로 고친 뒤 다시 해 주세요',
  busy: '지금 읽는 중이에요 · 잠시 뒤에 다시 해 주세요',
  done: '이미 끝난 메일이에요',
  // The draft stands last, after an empty line, and is the one part from the item that keeps its
  // line breaks, since the person must see the text as it would be sent.
  ask: (account: { label: string; email: string }, item: MailItem) =>
    [
      `메일 '${line(account.label)}'(${line(account.email)})에서 ${line(item.replyTo)}에게 답장을 보낼까요?`,
      `보낸 사람: ${line(item.from)}`,
      `제목: ${line(item.subject)}`,
      `${item.category ?? ''} · ${line(item.summary)}`,
      '',
      item.draftBody,
    ].join('\n'),
  staleCard: (label: string, item: MailItem) =>
    `${about(label, item)}: 그 사이 초안이 바뀌어 보내지 않았어요 · 새 카드에서 다시 눌러 주세요`,
  sent: (label: string, item: MailItem) => `메일 '${label}' · ${line(item.replyTo)}에게 답장을 보냈어요`,
  // Says that the draft was deleted, so it fits only once that has been done.
  answeredElsewhere: (label: string, item: MailItem) =>
    `${about(label, item)}: Gmail에서 이미 답장해서 보내지 않았어요 · 초안은 지웠어요`,
  // Promises that the draft is still there, so it must not be used after the draft was sent or
  // deleted.
  sendFailed: (label: string, item: MailItem, why: string) =>
    `${about(label, item)}: 답장을 보내지 못했어요 (${why}) · 초안은 그대로 있어요`,
  draftGone: (label: string, item: MailItem) =>
    `${about(label, item)}: Gmail에서 초안이 지워져 보내지 않았어요`,
  editFailed: (label: string, why: string) => `메일 '${label}' · 초안을 고치지 못했어요 (${why})`,
  restarted: '앱이 다시 켜져서 보내기를 마치지 못했어요',
  stopped: '앱을 끄는 중이에요',
} as const
