/** The texts of the buttons in a chat's header, which load before the screens and their texts. */
export const GRAPH_COUNT = {
  image: (n: number) => `이미지 ${n}`,
  video: (n: number) => `영상 ${n}`,
} as const
