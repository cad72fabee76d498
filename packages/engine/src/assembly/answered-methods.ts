import type { MethodName } from '@pelmoria/contract'

/**
 * The names of the methods that a group of handlers (`Family`) handles for certain. In the general type `HandlerFamily`
 * every method is optional, so it counts as handling none.
 */
type RequiredKeys<Family> = Family extends unknown
  ? { [Name in keyof Family]-?: undefined extends Family[Name] ? never : Name }[keyof Family]
  : never

type Answered<Area> = Area extends { methods: readonly (infer Family)[] } ? RequiredKeys<Family> : never

type Unanswered<Areas> = Exclude<MethodName, Answered<Areas[keyof Areas]>>

/** Type error, with the method's name, if a method of the contract is handled by none of the areas. */
export type AnswersEveryMethod<Areas> = [Unanswered<Areas>] extends [never]
  ? unknown
  : { noAreaAnswers: Unanswered<Areas> }
