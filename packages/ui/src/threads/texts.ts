/*
 * Supplies the words of the thread views. The keys of `groups` and `state` are looked up by a
 * thread's group and state, so they have to match those values.
 */
import { particle } from '@pelmoria/contract'

export const THREAD_UI = {
  tab: '스레드',
  empty: '이 조율 대화가 연 스레드가 아직 없어요',
  open: '열기',
  openOf: (title: string) => `${title} 열기`,
  threadsOf: (title: string) => `${title}의 스레드`,
  groups: { waiting: '기다림', working: '일하는 중', done: '끝남', failed: '실패' },
  state: {
    working: '일하는 중',
    waiting: '기다림',
    slot: '자리 기다림',
    done: '끝남',
    failed: '실패',
    removed: '지워짐',
  },
  // The particle depends on the name but follows the closing quote, so it is fetched separately.
  from: (coordinator: string) => `조율 대화 '${coordinator}'${particle(coordinator, '이')} 보낸 일`,
  approveThere: '승인은 각 스레드 화면에서 해요.',
  wake: '조율 메모',
  next: (next: string) => `다음 · ${next}`,
} as const
