import type { Trouble } from './foreign-page'

export const FOREIGN_FRAME_COPY = {
  trouble: {
    floods: (name: string) => `${name} · 메시지를 끝없이 보내서 멈췄어요`,
    silent: (name: string) => `${name} · 응답하지 않아요`,
  } satisfies Record<Trouble, (name: string) => string>,
  reload: '다시 불러오기',
} as const
