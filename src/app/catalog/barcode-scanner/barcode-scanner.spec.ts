import { TestBed } from '@angular/core/testing';
import { Config } from '../../frame/config/config';
import { Retailer } from '../../frame/config/retailer';
import { MDesign } from '../../frame/dialogs/m-design';
import { setDisplay } from '../../frame/filters/display';
import { Root } from '../../frame/root';
import { NativeShellService } from '../../frame/shell/native-shell-service';
import { EnLanguage } from '../../translations/languages';
import { BarcodeScanner } from './barcode-scanner';

it.each<[string, { reason: unknown; asks?: object; says?: unknown }]>([
  ['a cancelled scan', { reason: 'cancelled' }],
  [
    'a refused permission to use the camera',
    { reason: 'notHasPermission', asks: { title: 'Camera access required', content: 'We read barcodes' } },
  ],
  [
    'a failure of the scanner',
    { reason: 'Lens <b>broken</b>', says: { content: 'Scanning failed: Lens <b>broken</b>' } },
  ],
  [
    'a failure to load the scanner',
    { reason: new TypeError('Failed to fetch http://shop/camera.js'), says: 'Something went wrong' },
  ],
  ['a failure without a message', { reason: new DOMException('', 'AbortError'), says: 'Something went wrong' }],
])('the “back” button works again after %s', async (_, { reason, asks, says }) => {
  let isBackFree: unknown;
  const barcodeScanner = {
    scan: () => {
      isBackFree = !TestBed.inject(Root).preventHistoryBack;
      return Promise.reject(reason);
    },
  };
  const shell = { barcodeScanner, permissions: { openSettings: vi.fn(), getStatus: async () => 'denied' } };
  const design = { alert: vi.fn(), confirm: vi.fn((_question: object) => Promise.resolve(true)) };
  const popup = { CameraPermissionPopup: { text: { en: 'We read barcodes' } } };
  setDisplay({ language: EnLanguage } as never);
  TestBed.configureTestingModule({
    providers: [
      { provide: Config, useValue: { language: EnLanguage } },
      { provide: Retailer, useValue: { getCameraPermissionPopupSettings: async () => popup } },
      { provide: MDesign, useValue: design },
      { provide: NativeShellService, useValue: { shell, ready: Promise.resolve(shell) } },
    ],
  });
  const scanner = TestBed.inject(BarcodeScanner);
  expect(await Promise.all([scanner.scan(), scanner.scan()])).toEqual([undefined, undefined]);
  expect(isBackFree).toBe(false);
  expect(TestBed.inject(Root).preventHistoryBack).toBe(false);
  expect(design.confirm.mock.calls.map(([question]) => question)).toMatchObject(asks ? [asks] : []);
  expect(shell.permissions.openSettings).toHaveBeenCalledTimes(asks ? 1 : 0);
  expect(design.alert.mock.calls).toEqual(says ? [[says]] : []);
});
