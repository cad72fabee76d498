/**
 * Dispatches "submit" events for scripts that wait for them. The frame is not allowed to submit forms, so the browser
 * sends none.
 */
export const raiseSubmits = () =>
  addEventListener('click', (event) => {
    const button = event.target instanceof Element && event.target.closest('button, input')
    const isButton = button instanceof HTMLButtonElement || button instanceof HTMLInputElement
    if (event.defaultPrevented || !isButton || !/^(submit|image)$/.test(button.type)) return
    const { form } = button
    if (!form?.isConnected) return // a script has just replaced the form
    event.preventDefault()
    if (!form.noValidate && !button.formNoValidate && !form.reportValidity()) return
    const submit = new SubmitEvent('submit', { bubbles: true, cancelable: true, submitter: button })
    if (form.dispatchEvent(submit) && form.method === 'dialog') form.closest('dialog')?.close(button.value)
  })
