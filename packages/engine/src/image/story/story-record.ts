/** A model with its own parameters. */
export interface StoryModel {
  model: string
  params: Record<string, unknown>
}

export interface StoryCard {
  id: string
  role: string
  name: string
  description: string
  /** Paths of reference pictures. */
  refs?: string[]
}

/** All other fields are parameters of a "shot" node. */
export interface StoryShot extends Record<string, unknown> {
  id: string
  location?: string
  characters?: string[]
}

/** A short film as a director describes it. */
export interface StoryRecord {
  title?: string
  /** The look of the whole film. */
  style?: string
  aspect?: string
  stage: 'storyboard' | 'video'
  keyframe?: StoryModel
  video?: StoryModel
  output?: string
  cards: StoryCard[]
  shots: StoryShot[]
}

/** A picture size of about each aspect ratio, for models that take a size instead. */
export const ASPECT_SIZE: Record<string, string> = {
  '16:9': '1536x1024',
  '9:16': '1024x1536',
  '1:1': '1024x1024',
}

/** The ids of a story's nodes in its graph. */
export const storyIds = {
  look: 'look',
  card: (card: string) => `c_${card}`,
  ref: (card: string, number: number) => `r_${card}_${number}`,
  shot: (shot: string) => `s_${shot}`,
  keyframe: (shot: string) => `k_${shot}`,
  clip: (shot: string) => `v_${shot}`,
  cut: 'cut',
  film: 'film',
  board: 'board',
}

export const BOARD_SUFFIX = '-storyboard'
