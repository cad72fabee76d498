import type { Area } from '../area'
import { type Core, SerialQueue } from '../core'
import { FolderBoards } from '../folder-boards'
import type { Conversation, SessionManager } from '../sessions'
import { isOwn } from '../tool-servers'
import type { Canvas } from './canvas'
import { DesignBoards } from './design-boards'
import { designBrief, designPrompt } from './design-command'
import { designDir, designSystemDir } from './design-folders'
import { designMethods, type WithCanvas } from './methods'

/** The HTML designs that the agent writes and the person edits on the canvas, and the "/design" command. */
export const designArea = (
  { emit, clock }: Core,
  { sessions }: { sessions: Pick<SessionManager, 'existing'> },
) => {
  const cwdOf = (key: string): string => sessions.existing(key).cwd
  const designs = new DesignBoards({ emit, clock })
  const designSystems = new FolderBoards({
    emit,
    clock,
    dirOf: designSystemDir,
    event: 'designSystem.changed',
  })

  let canvas: Promise<Canvas> | undefined
  const calls = new SerialQueue()
  /**
   * Loads the canvas on first use. Edits and listings queue separately, since a listing takes seconds in a large
   * project.
   */
  const withCanvas: WithCanvas = (work, queue = 'edits') =>
    calls.run(queue, async () => {
      canvas ??= import('./canvas').then(({ Canvas }) => new Canvas(cwdOf))
      return work(await canvas)
    })

  const forAi = (text: string, { key, kind, cwd }: Conversation): string => {
    if (!isOwn(kind)) return text
    const brief = designBrief(text)
    // Needed for every message, since the agent may write designs without the command too.
    designs.watch(key, cwd, brief !== null)
    designSystems.watch(key, cwd)
    return brief === null ? text : designPrompt(brief, designDir(cwd))
  }

  const area = {
    methods: [designMethods({ cwdOf, designs, designSystems, withCanvas })],
    sessionHooks: {
      forAi,
      forgetConversation: (key) => {
        designs.forget(key)
        designSystems.forget(key)
      },
    },
    stop: async () => {
      designs.stop()
      designSystems.stop()
      // wait for the running calls
      await Promise.all([calls.run('edits', () => {}), calls.run('lists', () => {})])
    },
  } satisfies Area
  return {
    ...area,
    /** For other features that show the design tokens. */
    watchDesignSystem: (key: string, cwd: string): void => designSystems.watch(key, cwd),
  }
}
