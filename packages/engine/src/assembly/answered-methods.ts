import type { MethodName } from '@pelmoria/contract'

/** A family typed as `HandlerFamily` has only optional keys, and so answers nothing. */
type RequiredKeys<Family> = Family extends unknown
  ? { [Name in keyof Family]-?: undefined extends Family[Name] ? never : Name }[keyof Family]
  : never

type Answered<Area> = Area extends { methods: readonly (infer Family)[] } ? RequiredKeys<Family> : never

type Unanswered<Areas> = Exclude<MethodName, Answered<Areas[keyof Areas]>>

/** Makes the type check fail, with the method's name, when the contract has a method that none of the areas answers. */
export type AnswersEveryMethod<Areas> = [Unanswered<Areas>] extends [never]
  ? unknown
  : { noAreaAnswers: Unanswered<Areas> }
