/** The result of something that the person asked for, with the text to show. */
export interface Outcome {
  ok: boolean
  message: string
}

/** Whether a program is installed on this PC, and its version. */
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
  /** Number of open lessons. */
  count: number
  /** The library's folder. */
  dir: string
}

/** What an agent learnt from a failure. */
export interface LessonEntry {
  /** File name of the lesson. */
  name: string
  /** The situation in which the lesson applies. */
  cue: string
  lesson: string
  /** YYYY-MM-DD */
  date: string
}

/** The application's own plug-in for the Claude program, and the tools that it and the agents use. */
export interface HarnessStatus {
  enabled: boolean
  /** Agents record what they learn in a project. */
  experience: boolean
  /** The plug-in's folder; null when there is no plug-in. */
  dir: string | null
  uv: ToolState
  codex: ToolState
  /** `pinned`: the version that the application last installed, otherwise the one found on the PC. */
  graphify: ToolState & { pinned: string }
  gemini: ToolState & { keySet: boolean; keyEditable: true; keyFromEnv?: true }
  graphs: GraphState[]
  /** For each project that has a lessons library. */
  lessons: ProjectLessons[]
}
