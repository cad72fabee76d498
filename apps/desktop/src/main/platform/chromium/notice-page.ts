import { showNotices } from './in-page/notices'

/**
 * The browser heads a page's notice with the page's host, which for an installed app is a row of random letters. So
 * notices come from a hidden frame whose host is our name. It exists only in our windows.
 */
export const NOTICE_ORIGIN = 'https://pelmoria'

/** Takes the port of its parent, and shows and ends notices as told there. */
export const noticePage = (icon: Uint8Array): string => `<!doctype html><script>
  const icon = 'data:image/png;base64,${Buffer.from(icon).toString('base64')}'
  addEventListener('message', ({ source, ports: [port] }) => {
    if (source !== parent) return
    port.onmessage = (${showNotices})(Notification, (message) => port.postMessage(message), icon)
    port.postMessage(Notification.permission === 'granted')
  })
</script>`
