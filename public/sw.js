// Browsers offer a page for the home screen only when it has a service worker. This one leaves every request alone.
self.addEventListener('fetch', () => {});
