/** The frame may submit no forms, and the browser then keeps even the event from the script that waits for it. */
export const raiseSubmits = () =>
  addEventListener('click', (event) => {
    const button = event.target instanceof Element && event.target.closest('button, input')
    const isButton = button instanceof HTMLButtonElement || button instanceof HTMLInputElement
    if (event.defaultPrevented || !isButton || !/^(submit|image)$/.test(button.type)) return
    const { form } = button
    if (!form?.isConnected) return // a script has just replaced it
    event.preventDefault()
    if (!form.noValidate && !button.formNoValidate && !form.reportValidity()) return
    const submit = new SubmitEvent('submit', { bubbles: true, cancelable: true, submitter: button })
    if (form.dispatchEvent(submit) && form.method === 'dialog') form.closest('dialog')?.close(button.value)
  })
