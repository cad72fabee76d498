/**
 * Holds the messages for checks that fail or are refused and, in a second table, for faulty check
 * definitions; entries that carry details are functions that insert them.
 */
export const CHECK_COPY = {
  failed: (title: string, why: string) => `${title}을(를) 하지 못했어요 — ${why}`,
  timeout: '30분 안에 끝나지 않았어요',
  noAnswer: 'AI가 답하지 않았어요',
  unknown: '그런 체크가 없어요',
  badSchedule: '일정을 읽을 수 없어요',
  badTime: '시각은 HH:mm으로 적어 주세요',
}

export const REGISTRY_COPY = {
  noExport: 'default export가 없어요',
  wrongId: (id: string) => `id(${id})가 파일 이름과 달라요`,
  noTitle: '제목이 없어요',
  badSchedule: (schedule: string) => `일정(${schedule})을 읽을 수 없어요`,
  promptOrRun: 'prompt와 run 중 하나만 있어야 해요',
  unknownApp: (ids: readonly string[]) => `app must be one of ${ids.join(', ')}`,
}
