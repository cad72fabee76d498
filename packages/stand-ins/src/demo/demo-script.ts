import type { Answer, ModelInput } from '../model'
import type { DemoFolders, Scene, Step } from './demo-part'

/**
 * What can follow the person's own text in a message: the open slide, picked elements, or the agent program's remark
 * about a message that was sent while it worked.
 */
const ADDED = /\n\n(\[선택한 요소\]|This is how )/

// The last line, because other notes can stand before the person's text.
const lastTypedLine = (text: string) => text.split(ADDED)[0]?.trim().split('\n').at(-1)

/** Tells people who asked for something else why they get an example about a bakery. */
const asExample = (step: Step): Step =>
  typeof step === 'string' ? `데모라서 준비해 둔 예시를 보여 드려요. ${step}` : step

const stepsFor = (text: string, scenes: readonly Scene[]): Step[] | undefined =>
  // Match `prompts` first: the task of a thread also contains its coordinator's title, which would match the `sentence`
  // of the coordinator's scene.
  [
    ...scenes.flatMap(({ prompts = {} }) => Object.entries(prompts)),
    ...scenes.flatMap(({ suggestions = [], steps }) =>
      suggestions.map((words) => [words, steps.map(asExample)] as const),
    ),
    ...scenes.map(({ sentence, steps }) => [sentence, steps] as const),
  ].find(([prompt]) => text.includes(prompt))?.[1] ??
  // People without a Korean keyboard can type the scene's number instead.
  scenes[Number(lastTypedLine(text)) - 1]?.steps

const helpText = (scenes: readonly Scene[]): string =>
  [
    '데모에서는 정해진 문장에만 답해요. 아래 문장이나 그 번호를 보내 보세요.\n',
    ...scenes.map(({ sentence }, index) => `${index + 1}. ${sentence}`),
  ].join('\n')

/** The model of the demo. When a tool call fails or is declined, the model says so and the scene ends. */
export const demoScript =
  (scenes: readonly Scene[], folders: DemoFolders) =>
  ({ text, results, failed, cwd = folders.project }: ModelInput): Answer => {
    if (failed) return `하지 못했어요: ${results.at(-1)?.replace(/^PreToolUse:\S+ hook error: /, '')}`
    const step = stepsFor(text, scenes)?.[results.length] ?? helpText(scenes)
    return typeof step === 'function' ? step({ ...folders, cwd, results }) : step
  }
