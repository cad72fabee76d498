/**
 * How a member of the shell travels, told by what it returns: a promise is a request that the page waits for, a
 * remover is a listener for pushes, nothing is a one-way message.
 */
type KindOf<Member> = Member extends (...args: never[]) => Promise<unknown>
  ? 'request'
  : Member extends (...args: never[]) => () => void
    ? 'push'
    : 'message'

export type Channel = readonly [kind: 'request' | 'message' | 'push', name: string]

/** The channel of each member of a group. Both the page's object and the desktop's handlers are made from it. */
export type Channels<Group> = { readonly [M in keyof Group]: readonly [kind: KindOf<Group[M]>, name: string] }
