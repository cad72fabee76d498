type Root = { setAttribute(name: string, value: string): void; removeAttribute(name: string): void }
type DarkQuery = Pick<MediaQueryList, 'matches' | 'addEventListener' | 'removeEventListener'>

const systemQuery = () =>
  typeof matchMedia === 'function' ? matchMedia('(prefers-color-scheme: dark)') : undefined

/** Marks the page as dark while the system prefers dark. Returns the unsubscribe function. */
export const followSystemTheme = (
  root: Root = document.documentElement,
  media: DarkQuery | undefined = systemQuery(),
): (() => void) => {
  if (!media) return () => {}
  const apply = () =>
    media.matches ? root.setAttribute('data-theme', 'dark') : root.removeAttribute('data-theme')
  apply()
  media.addEventListener('change', apply)
  return () => media.removeEventListener('change', apply)
}
