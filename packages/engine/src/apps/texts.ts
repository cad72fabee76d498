/**
 * The message that `AppStore.set` throws for an unknown id.
 */
export const APP_COPY = {
  unknown: (id: string) => `알 수 없는 앱이에요 · ${id}`,
}
