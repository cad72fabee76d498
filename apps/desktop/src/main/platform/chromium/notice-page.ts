import { createNoticeHandler } from './in-page/notices'

/**
 * The browser shows the page's host above each notice. For an installed app that is a row of random letters, so a
 * hidden frame whose host is our name shows the notices. The host exists only in our windows.
 */
export const NOTICE_ORIGIN = 'https://pelmoria'

/** The page of the hidden frame. It shows and closes the notices that arrive on a message port from its parent page. */
export const noticePage = (icon: Uint8Array): string => `<!doctype html><script>
  const icon = 'data:image/png;base64,${Buffer.from(icon).toString('base64')}'
  addEventListener('message', ({ source, ports: [port] }) => {
    if (source !== parent) return
    port.onmessage = (${createNoticeHandler})(Notification, (message) => port.postMessage(message), icon)
    port.postMessage(Notification.permission === 'granted')
  })
</script>`
