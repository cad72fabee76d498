/*
 * Supplies the strings for continuing a long conversation in a new one, by hand (`context…`) or
 * through a memo that the AI writes (`handoff…`). They become part of `UI`.
 */
import { particle, withParticle } from '@pelmoria/contract'

/** The shared texts of long conversations and their handoff. */
export const handoffTexts = {
  contextChip: (size: string) => `문맥 ${size}`,
  contextChipTitle:
    '이 대화를 AI가 한 번 답할 때마다 읽는 글의 크기(토큰)예요. 길어질수록 답이 느리고 한도를 더 써요.',
  contextLong: '대화가 길어졌어요',
  contextContinue: '새 대화로 이어 가기',
  contextContinueTitle:
    '마지막 질문과 답을 가지고 새 대화를 열어요 · 보내기 전에 고칠 수 있고, 이 대화는 그대로 남아요',
  contextContinueFailed: '새 대화를 열지 못했어요 · 다시 눌러 주세요',
  // Unlike its neighbours this is a message for the AI, not a label. Question and answer go in
  // uncut, set apart by blank lines, and the request to carry on comes last.
  contextSeed: (question: string, answer: string) =>
    `이전 대화에서 이어 가요.\n\n마지막 질문: ${question}\n\n마지막 답: ${answer}\n\n여기서 이어서 해 줘.`,

  handoffDue: '대화가 길어졌어요 · 곧 새 대화로 이어 가요',
  handoffDueTitle:
    'AI가 이 대화에서 인계 메모를 쓰고, 그 메모로 새 대화를 열어요. 새 대화의 AI가 바로 메모를 읽고 이어서 일해요 · 이 대화는 그대로 남아요',
  handoffNow: '지금',
  handoffSkip: '이번엔 안 해',
  handoffWriting: '인계 메모를 쓰는 중이에요 · ■로 멈출 수 있어요',
  // Uses `particle` instead of `withParticle` because the closing quote stands between the title
  // and its particle.
  handoffDone: (title: string) => `새 대화 "${title}"${particle(title, '로')} 이어 갔어요`,
  handoffDoneBare: '새 대화로 이어 갔어요',
  handoffOpen: '열기',
  handoffFailed: '인계하지 못했어요',
  handoffFailedFix: '새 대화로 이어 가기 버튼으로 직접 이어 갈 수 있어요',
  handoffRequest: '긴 대화라서 AI에게 인계 메모를 써 달라고 했어요',
  handoffNoteLabel: '인계 메모',
  handoffStarted: '인계 메모를 읽고 바로 이어서 시작했어요',
  handoffEarlier: (n: number) => `이어 오기 전 대화 ${n}개`,
  handoffEarlierOf: (title: string) => `${withParticle(title, '이')} 이어 온 대화`,
  handoffEarlierTitle: '긴 대화를 인계하고 남은 옛 대화예요 · 지우지 않았고, 열어서 계속 쓸 수도 있어요',
} as const
