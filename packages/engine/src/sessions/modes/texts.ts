import type { ModeSetting } from '@pelmoria/contract'
import type { CodeMode } from './mode-columns'

/** What the person reads about the modes of a conversation. */
export const MODE_COPY = {
  workflow: '워크플로 모드',
  code: '코드 모드',
  codeLocked: '코드 모드는 대화를 시작하기 전에만 바꿀 수 있어요',
  betaLocked: '베타는 대화를 시작하기 전에만 바꿀 수 있어요',
  betaNotHere: '베타는 프로젝트 대화에서만 켤 수 있어요',
}

/** What the agent reads when it may not change a mode. */
export const MODES_COPY = {
  workflowFixed: (setting: ModeSetting) =>
    `사람이 워크플로 모드를 '${setting === 'on' ? '켬' : '끔'}'으로 정했어요 — '자동'일 때만 바꿀 수 있어요`,
  codeFixed:
    '코드 모드는 Claude Code가 대화를 시작할 때 정해져 이 대화 안에서는 바꿀 수 없어요 (켠 대화는 끄고 이어 갈 수 없고, 끈 대화는 나중에 켜지지 않아요). 새 대화를 열 때 사람이 입력창 옆 버튼으로 끔·켬·자동 중에 정해요 (자동은 첫 메시지를 보고 엔진이 정해요)',
  cliRefused: 'Claude Code가 워크플로 모드 변경을 받지 않았어요 — 그대로예요',
  notBoolean: 'workflowMode는 true나 false예요',
}

export const codeLabel = ({ setting, on }: CodeMode): string => {
  if (setting !== 'auto') return on ? '켬' : '끔'
  if (on === null) return '자동·첫 메시지에서 정해요'
  return on ? '자동·켜짐' : '자동·꺼짐'
}
