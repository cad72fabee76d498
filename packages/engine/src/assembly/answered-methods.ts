import type { MethodName } from '@pelmoria/contract'

/**
 * The names of required members. A family typed as `HandlerFamily` has only optional ones, so it counts as answering
 * nothing.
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
