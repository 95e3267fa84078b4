import { installPhone, type Phone } from './install';

declare global {
  interface Window {
    /** The phone around this page, for the panel beside it and for the browser's console. */
    phone?: Phone;
  }
}

window.phone = installPhone({ storage: 'panel', keepCalls: 30, downloadSeconds: 6 });
