import type { Engine } from '@pelmoria/engine'
import type { Answer } from '../model'

/** The demo's folders. They are deleted at the end. */
export interface DemoFolders {
  home: string
  /** The sample project, inside `home`. */
  project: string
  /** The assistant's working folder. */
  assistant: string
  /** The application's data folder. */
  data: string
}

export interface StepContext extends DemoFolders {
  /** The conversation's working folder. */
  cwd: string
  /** The results of the tool calls so far. */
  results: string[]
}

/** One reply of the model. */
export type Step = Answer | ((context: StepContext) => Answer)

/** A sentence to try, and the model's replies to it. */
export interface Scene {
  sentence: string
  /** What the scene demonstrates, printed beside the sentence. */
  shows: string
  /** The first step answers `sentence`, each later one answers a tool result. */
  steps: Step[]
  /** Parts of prompts that the start guide suggests. `steps` answers these prompts too, as an example. */
  suggestions?: string[]
  /** Steps for other prompts that the scene causes, such as the task of a sub-agent. */
  prompts?: Record<string, Step[]>
  /** What the end-to-end test types into the card with which the agent asks for a secret. */
  secret?: { field: string; value: string }
  /** A text that the window shows when the scene has worked. Until then, the end-to-end test approves every card. */
  expected: string
  /** A card that the agent has created when `expected` appears, and a text in it. */
  card?: { title: string; text: string }
}

/** One subsystem's part of the demo. */
export interface DemoPart {
  /**
   * Starts the stand-ins, which end with the process. Returns the environment variables that make the application use
   * them.
   */
  start?(folders: DemoFolders): Promise<Record<string, string>>
  /** Adds sample data before the application starts. */
  seed?(engine: Pick<Engine, 'call'>, folders: DemoFolders): Promise<void>
  /** Starts programs that run beside the application; returns a function that stops them. */
  startPrograms?(folders: DemoFolders): () => Promise<void>
  scenes?: Scene[]
  /** More things to try, besides the sentences of the scenes. The demo prints them when it starts. */
  hints?: string[]
}
