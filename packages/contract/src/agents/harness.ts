/** What came of something that the person asked for, with the words for it. */
export interface Outcome {
  ok: boolean
  message: string
}

/** Whether a program answers on this PC, and with which version. */
export interface ToolState {
  installed: boolean
  version: string | null
}

export interface GraphState {
  projectId: string
  /** "stale": the project has changed since. */
  state: 'none' | 'building' | 'fresh' | 'stale'
  updatedAt: number | null
}

export interface ProjectLessons {
  projectId: string
  /** Of the open lessons. */
  count: number
  /** The library's folder. */
  dir: string
}

/** What a conversation learnt from a failure. */
export interface LessonEntry {
  /** Of its file. */
  name: string
  /** The situation in which it applies. */
  cue: string
  lesson: string
  /** YYYY-MM-DD */
  date: string
}

/** The system's own plug-in for the Claude program, and the tools that it and the agents lean on. */
export interface HarnessStatus {
  enabled: boolean
  /** Agents note down what they learn in a project. */
  experience: boolean
  /** The plug-in's folder; null when there is no plug-in. */
  dir: string | null
  uv: ToolState
  codex: ToolState
  /** `pinned`: the version that is kept. */
  graphify: ToolState & { pinned: string }
  gemini: ToolState & { keySet: boolean; keyEditable: true; keyFromEnv?: true }
  graphs: GraphState[]
  /** For each project that has a lessons library. */
  lessons: ProjectLessons[]
}
