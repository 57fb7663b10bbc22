import { TestBed } from '@angular/core/testing';
import { Config } from '../../frame/config/config';
import { QvSpecialDisclaimer } from './special-disclaimer';

it('a special’s disclaimer contains its dates, but no scripts', () => {
  const disclaimer =
    '<b>{{startDate}}-{{endDate}}</b>, up to {{purchaseLimit}}{{constructor.name}}<img src="x" onerror="alert()">';
  TestBed.configureTestingModule({
    providers: [{ provide: Config, useValue: { retailer: { settings: { disclaimer } } } }],
  });
  const fixture = TestBed.createComponent(QvSpecialDisclaimer);
  fixture.componentRef.setInput('startDate', '2026-03-04T23:30:00Z');
  fixture.componentRef.setInput('purchaseLimit', 3);
  fixture.detectChanges();
  expect(fixture.nativeElement.textContent).toBe('04/03/2026-, up to 3');
  expect(fixture.nativeElement.querySelector('img').outerHTML).not.toContain('onerror');
});
