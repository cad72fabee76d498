/**
 * Holds the Korean wording of the mail autopilot settings, with functions for texts that carry a
 * label, a count or a PC name.
 */
export const MAIL_UI = {
  title: '새 메일 먼저 읽기',
  switchLabel: (label: string) => `${label} 새 메일 먼저 읽기`,
  today: (read: number, cap: number) => `오늘 ${read}통 읽음 · 하루 ${cap}통까지`,
  capped: (n: number) => `오늘 상한을 넘어 ${n}통은 읽지 않았어요`,
  cap: '하루 상한',
  capUnit: '통',
  tone: '답장 말투',
  tonePlaceholder: '예: 존댓말로 짧게, 끝에 "나해솔 드림"을 붙여 주세요',
  save: '저장',
  saved: '저장했어요',
  otherPc: (name: string) => `다른 PC(${name})에서 켜져 있어요 · 그 PC에서 끈 뒤 여기서 켜 주세요`,
} as const
