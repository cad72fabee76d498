/** Endpoints of the model providers. */
export const PROVIDER_URLS = {
  openaiGenerations: 'https://api.openai.com/v1/images/generations',
  openaiEdits: 'https://api.openai.com/v1/images/edits',
  googleInteractions: 'https://generativelanguage.googleapis.com/v1beta/interactions',
  byteplusTasks: 'https://ark.ap-southeast.bytepluses.com/api/v3/contents/generations/tasks',
  klingVideos: 'https://api-singapore.klingai.com/v1/videos',
  falQueue: 'https://queue.fal.run/',
}

/** The providers' price pages, which the list of models links to. */
export const PRICE_PAGES = {
  google: 'https://ai.google.dev/gemini-api/docs/pricing',
  byteplus: 'https://docs.byteplus.com/en/docs/ModelArk/1544106',
  kling: 'https://klingai.com/global/dev/pricing',
  fal: (endpoint: string): string => `https://fal.ai/models/${endpoint}`,
}
