interface SocketListener {
  open: () => void
  message: (frame: string | ArrayBuffer) => void
  close: () => void
}

// Taken before the page could replace them.
const call = Reflect.apply
const browserScheduler = scheduler
// oxlint-disable-next-line typescript/unbound-method -- it is called with its scheduler below
const { postTask } = browserScheduler
// oxlint-disable-next-line typescript/unbound-method -- it is called with its event below
const dataOf = Object.getOwnPropertyDescriptor(MessageEvent.prototype, 'data')!.get!
/** Without a prototype: the browser would ask it for what is missing here, and the page could answer. */
const SOON = Object.assign(Object.create(null), { priority: 'user-blocking' })

/**
 * Tells what happens on the socket without showing it to the page. While an event of the socket is handled, every
 * function of the page that runs finds the socket in `window.event`: only functions of the browser itself run then.
 * The listener is called a moment later, in a task of its own.
 */
export function listenApart(socket: WebSocket, listener: SocketListener): void {
  const soon = (work: () => void): unknown => call(postTask, browserScheduler, [work, SOON])
  socket.addEventListener('open', () => soon(listener.open))
  socket.addEventListener('close', () => soon(listener.close))
  socket.addEventListener('message', (event) => {
    const frame = call(dataOf, event, []) as string | ArrayBuffer
    soon(() => listener.message(frame))
  })
}
