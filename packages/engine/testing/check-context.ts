/*
 * Builds an in-memory context for running a check in a test. Posts are collected in an array, and
 * each proposal becomes a card whose promise stays open until the test calls one of the card's
 * methods. Members given in `more` replace the defaults, and a replaced `post` or `propose` no
 * longer records anything here.
 */
import type { CheckContext } from '../src/checks'

type Answer = Awaited<ReturnType<CheckContext['propose']>>

interface Card {
  summary: string
  input?: unknown
  approve(edited?: unknown): void
  decline(): void
  interrupt(): void
}

/** A check's context for one project. It records what the check posts and proposes. */
export const checkContext = (dir: string, more: Partial<CheckContext> = {}) => {
  const posts: string[] = []
  const cards: Card[] = []
  const memory = new Set<string>()
  const context: CheckContext = {
    now: new Date(2026, 5, 1, 12).getTime(),
    ask: () => Promise.reject(new Error('not expected')),
    post: (text) => posts.push(text),
    propose: ({ summary, input }) =>
      new Promise((resolve) => {
        // With no changes this is the answer to an interrupt: neither approved nor declined. A
        // promise settles once, so a second call on the same card has no effect.
        const end = (answer: Partial<Answer>) =>
          resolve({ approved: false, declined: false, input, ...answer })
        cards.push({
          summary,
          input,
          approve: (edited = input) => end({ approved: true, input: edited }),
          decline: () => end({ declined: true }),
          interrupt: () => end({}),
        })
      }),
    projects: () => [{ name: '가게', dir }],
    remembered: (key) => memory.has(key),
    remember: (key) => memory.add(key),
    foldersInUse: () => [],
    ...more,
  }
  return { context, posts, cards }
}
