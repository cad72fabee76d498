import type { Engine } from '@pelmoria/engine'
import type { Answer } from '../model'

/** Where the demo keeps things. All of it is deleted at the end. */
export interface DemoFolders {
  home: string
  /** The sample project, inside the home. */
  project: string
  /** Where the assistant works. */
  assistant: string
  /** The application's data folder. */
  data: string
}

export interface StepContext extends DemoFolders {
  /** The folder of the conversation. */
  cwd: string
  /** Those of the tools that were called so far. */
  results: string[]
}

/** One answer of the model. */
export type Step = Answer | ((context: StepContext) => Answer)

/** A sentence to try, and how the model answers it. */
export interface Scene {
  sentence: string
  /** Printed beside the sentence. */
  shows: string
  /** The first step answers the sentence, each further one the next tool result. */
  steps: Step[]
  /** Parts of what the guide suggests, which the same steps answer as an example. */
  suggestions?: string[]
  /** The steps for other prompts that the scene causes, such as a sub-agent's task. */
  prompts?: Record<string, Step[]>
  /** What the road test types into the card on which the agent asks for a secret. */
  secret?: { field: string; value: string }
  /** A text that the window shows once the scene has worked. The road test approves every card until then. */
  expected: string
  /** A card that the agent has drawn by then, and a text in it. */
  card?: { title: string; text: string }
}

/** What one subsystem adds to the demo. */
export interface DemoPart {
  /** Starts its stand-ins, which end with the process, and gives the variables that lead the application to them. */
  start?(folders: DemoFolders): Promise<Record<string, string>>
  /** Stores its sample data before the application starts. */
  seed?(engine: Pick<Engine, 'call'>, folders: DemoFolders): Promise<void>
  /** Starts what runs beside the application, and gives its stop. */
  beside?(folders: DemoFolders): () => Promise<void>
  scenes?: Scene[]
  /** Things to try that are no sentence for the agent. */
  hints?: string[]
}
