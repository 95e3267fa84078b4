declare global {
  interface WindowEventMap {
    /** Comes before the page is left. Work that would end with it cancels the event, and calls `detail` to leave later. */
    'page-leave': CustomEvent<() => void>;
  }
}

/** Whether the page can be left at once. If not, `leave` is called when the creator has agreed. */
export const canLeavePage = (leave: () => void): boolean =>
  window.dispatchEvent(new CustomEvent('page-leave', { cancelable: true, detail: leave }));

/** Settles when the page can be left: at once, or when the creator has agreed. It never does for one who stays. */
export const untilPageCanBeLeft = (): Promise<void> =>
  new Promise(leave => {
    if (canLeavePage(leave)) leave();
  });
