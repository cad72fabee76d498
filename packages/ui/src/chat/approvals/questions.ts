import { fields, records, text } from '@pelmoria/contract'

/** A question of an agent with answers to choose from. */
export interface Question {
  header?: string
  question: string
  multiSelect: boolean
  options: { label: string; description?: string; preview?: string }[]
}

/** What the person has chosen and written for one question. */
export interface Answer {
  picked: string[]
  typed: string
}

/** The questions of a tool call. Malformed ones are left out. */
export const questionsOf = (input: unknown): Question[] => {
  return records(fields(input).questions).flatMap(({ header, question, multiSelect, options }) => {
    if (typeof question !== 'string' || !Array.isArray(options)) return []
    return {
      header: text(header),
      question,
      multiSelect: multiSelect === true,
      options: records(options).flatMap(({ label, description, preview }) => {
        return typeof label === 'string'
          ? { label, description: text(description), preview: text(preview) }
          : []
      }),
    }
  })
}

/** The answer after a click on one of the options. */
export const pick = ({ multiSelect }: Question, answer: Answer, label: string): Answer => {
  const rest = answer.picked.filter((picked) => picked !== label)
  if (rest.length < answer.picked.length) return { ...answer, picked: rest }
  return { ...answer, picked: multiSelect ? [...rest, label] : [label] }
}

const answerText = ({ options }: Question, { picked, typed }: Answer) =>
  [...options.map(({ label }) => label).filter((label) => picked.includes(label)), typed.trim()]
    .filter(Boolean)
    .join(', ')

/** All answers by the text of their question; null while one is missing. */
export const answersOf = (questions: Question[], answers: Answer[]): Record<string, string> | null => {
  const entries = questions.map((question, index): [string, string] => {
    const answer = answers[index]
    return [question.question, answer ? answerText(question, answer) : '']
  })
  return entries.length > 0 && entries.every(([, words]) => words) ? Object.fromEntries(entries) : null
}
