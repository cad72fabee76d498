export const APP_COPY = {
  unknown: (id: string) => `알 수 없는 앱이에요 · ${id}`,
  notYet: '이 버전에서는 아직 쓸 수 없어요',
}
