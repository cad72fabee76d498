/** Whether keys go into a text field or a page inside this one. What opens late, or by itself, must not take them away. */
export const isTyping = (): boolean =>
  document.activeElement?.matches('input, textarea, [contenteditable], iframe, controlledframe') ?? false
