import type { QuestionOptions } from '../desktop-platform'

/**
 * A question as a page without scripts. Each button opens an address with the button's number; the window reports which
 * address the page wants to open. The page must also work when the built pages do not load, so it has its own colours.
 */
export function questionPage({ title, message, detail, buttons, defaultId }: QuestionOptions): string {
  const button = (label: string, id: number) =>
    `<button formaction="/answer/${id}"${id === defaultId ? ' autofocus class="main"' : ''}>${escaped(label)}</button>`
  return `<!doctype html>
<html lang="ko">
<meta charset="utf-8">
<meta name="theme-color" content="#17181b" media="(prefers-color-scheme: dark)">
<meta name="theme-color" content="#ffffff">
<title>${escaped(title)}</title>
<style>
  :root { color-scheme: light dark; }
  body { margin: 0; height: 100vh; display: flex; flex-direction: column; box-sizing: border-box; padding: 24px;
    font: 14px/1.55 'Noto Sans KR', 'Noto Sans CJK KR', system-ui, sans-serif; word-break: keep-all;
    color: light-dark(#0a0a0a, #f5f5f5); background: light-dark(#ffffff, #17181b); }
  h1 { margin: 0 0 8px; font-size: 15px; font-weight: 600; }
  p { flex: 1; margin: 0; overflow: auto; white-space: pre-wrap; overflow-wrap: anywhere;
    color: light-dark(#525252, #b0b0b6); }
  form { display: flex; justify-content: flex-end; gap: 8px; padding-top: 16px; }
  button { height: 32px; padding: 0 16px; border: 0; border-radius: 999px; font: inherit; font-size: 13px;
    color: inherit; background: light-dark(#f5f5f5, #232529); cursor: pointer; }
  button:hover { background: light-dark(#e8e8e8, #30333a); }
  button.main { color: #111214; background: #c8f135; }
  button.main:hover { background: #b5dd1f; }
  button:focus-visible { outline: 2px solid light-dark(#4f6b00, #c8f135); outline-offset: 2px; }
</style>
<h1>${escaped(message)}</h1>
<p>${escaped(detail ?? '')}</p>
<form>${buttons.map(button).join('')}</form>
</html>`
}

/** Runs in the page before its content. Escape opens an address without a number, which cancels. */
export function cancelOnEscape(): void {
  const page = globalThis as unknown as {
    location: { href: string }
    addEventListener(event: 'keydown', run: (event: { key: string }) => void): void
  }
  page.addEventListener('keydown', ({ key }) => {
    if (key === 'Escape') page.location.href = '/answer/'
  })
}

/** The number of the pressed button, or `cancelId` for an address without a number. */
export function answerOf(url: string, { cancelId }: QuestionOptions): number {
  return Number(/\/answer\/(\d+)/.exec(url)?.[1] ?? cancelId)
}

const escaped = (text: string): string => text.replace(/[&<>"]/g, (letter) => `&#${letter.charCodeAt(0)};`)
