import { withParticle } from '@pelmoria/contract'
import type { Ladder } from '../state/turn-record'

/** Label of the person's own login beside the labels of the others. */
export const OWN_LOGIN_LABEL = '기본'

/** What the person reads about logins and their limits. */
export const LIMIT_TEXTS = {
  capReached: '이 작업에서 계정을 세 번 바꿨어요 · 한도가 풀린 뒤 다시 시켜 주세요',
  ladderFailed: '대화를 이어 가지 못했어요 · 다시 시켜 주세요',
  transcriptGone: '이 대화의 AI 기록이 지워져 있어요 · 마지막 질문과 답으로 새로 시작했어요',
  fromAgy:
    '이 대화는 Antigravity CLI(agy)로 시작했는데, 이제 Gemini는 API 키로 Gemini CLI에서 돌아요 · 마지막 질문과 답으로 새로 시작했고 모델은 기본으로 돌렸어요',
} as const

const CARRIED_ON: Record<Exclude<Ladder, 0>, string> = {
  1: '대화는 그대로 이어져요',
  2: '같은 내용으로 새 대화를 열어 이어 가요',
  3: '이전 답을 요약해 새 대화로 이어 가요',
}

/** Tells the person that another login took over, and how the conversation goes on (`ladder`). */
export const switchedText = (from: string, to: string, ladder: Exclude<Ladder, 0>): string =>
  `계정 ${withParticle(from, '가')} 한도에 닿아 계정 ${withParticle(to, '로')} 넘어갔어요 · ${CARRIED_ON[ladder]}`

export const backgroundLimitedText = (label: string): string =>
  `계정 ${withParticle(label, '가')} 한도에 닿아 하위 작업이 멈췄어요 · 쓸 수 있는 계정으로 이어서 해요`

export const allLimitedText = (label: string, until: string): string =>
  `모든 계정이 한도에 닿았어요 · 가장 빠른 계정 ${withParticle(label, '는')} ${until}에 다시 쓸 수 있어요`

export const needsCheckText = (label: string): string =>
  `계정 ${label}의 로그인을 확인해야 해요 · 설정에서 다시 추가해 주세요`

// The notes below are put before the text with which a newly started agent continues the turn.

const START_NOW =
  '한도가 풀리기를 기다리거나 깨우기(ScheduleWakeup 등)를 예약하지 말고, 멈춘 작업을 끊긴 자리부터 지금 바로 다시 시작해 주세요.'

export const switchNote = (from: string, to: string): string =>
  `[pelmoria 메모: 계정 ${withParticle(from, '가')} 사용 한도에 닿아 이 대화를 계정 ${withParticle(to, '로')} 옮겼어요. 지금 계정은 쓸 수 있어요. 옮기면서 돌던 하위 에이전트·워크플로·백그라운드 명령은 끊겼어요. 한도 때문에 멈췄거나 끊긴 작업이 있으면 ${START_NOW}]\n\n`

export const RESET_NOTE = `[pelmoria 메모: 사용 한도가 풀려 이 대화를 다시 이어요. 한도 때문에 멈췄거나 끊긴 작업이 있으면 ${START_NOW}]\n\n`

export const backgroundLimitNote = (label: string): string =>
  `[pelmoria 메모: 계정 ${withParticle(label, '가')} 사용 한도에 닿아 이 대화에서 돌던 하위 에이전트·워크플로가 멈췄어요. 이 대화는 이제 쓸 수 있는 계정으로 이어져요. ${START_NOW}]\n\n`
