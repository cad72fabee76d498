/**
 * How the desktop transfers a call, derived from its return type: a promise is a request, an unsubscribe function is a
 * subscription to events, and void is a one-way message.
 */
type KindOf<Member> = Member extends (...args: never[]) => Promise<unknown>
  ? 'request'
  : Member extends (...args: never[]) => () => void
    ? 'push'
    : 'message'

export type Channel = readonly [kind: 'request' | 'message' | 'push', name: string]

/**
 * The kind and channel name of each function of a group. The object that the page calls and the desktop's handlers are
 * both generated from it.
 */
export type Channels<Group> = { readonly [M in keyof Group]: readonly [kind: KindOf<Group[M]>, name: string] }
