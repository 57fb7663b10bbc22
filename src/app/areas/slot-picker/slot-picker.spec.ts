import { TestBed } from '@angular/core/testing';
import { Config } from '../../frame/config/config';
import { DeliveryMode } from '../delivery-mode';
import type { ExpressOffer } from '../express-delivery';
import type { SlotDay, TimeSlot } from '../types';
import { SlotPicker } from './slot-picker';

/** Each letter stands for a slot. Capital letters are free slots. */
const day = (slots: string, date = 1): SlotDay => ({
  date: new Date(Date.UTC(2026, 2, date)),
  day: date % 7,
  isToday: false,
  times: [...slots].map(id => ({ id, type: 1, disabled: id === id.toLowerCase() }) as unknown as TimeSlot),
});

function show(inputs: { days: SlotDay[]; day?: SlotDay; slot?: TimeSlot; express?: ExpressOffer; isAsking?: true }) {
  TestBed.configureTestingModule({
    providers: [
      { provide: Config, useValue: { retailer: {} } },
      { provide: DeliveryMode, useValue: { setting: {} } },
    ],
  });
  const fixture = TestBed.createComponent(SlotPicker);
  const { componentInstance: picker, componentRef } = fixture;
  const set = async (changed: object) => {
    for (const [name, value] of Object.entries(changed)) componentRef.setInput(name, value);
    fixture.detectChanges();
    await fixture.whenStable();
  };
  const chosen = () => `${picker.days().indexOf(picker.day()!)} ${picker.slot()?.id ?? ''}`;
  return { picker, set, chosen, shown: set({ isDelivery: true, ...inputs }) };
}

it.each([
  ['preselects the first free slot, even if it is on a later day', ['', 'ab', 'cDE', 'F'], '2 D'],
  ['preselects only the last day if no slot is free', ['', 'a', ''], '2 '],
])('%s', async (_name, days, expected) => {
  const { chosen, shown } = show({ days: days.map(day) });
  await shown;
  expect(chosen()).toBe(expected);
});

it('keeps the chosen slot when more days are added to the list', async () => {
  const days = [day('AB'), day('CD', 2)];
  const { picker, set, chosen, shown } = show({ days, day: days[1], slot: days[1].times[1] });
  await shown;
  expect(chosen()).toBe('1 D');
  days.push(day('E', 3));
  await set({});
  expect(chosen()).toBe('1 D');
  picker.chooseDayAndSlot(days[0]);
  expect(chosen()).toBe('0 A');
  await set({ days: [day('x'), day('Y')] });
  expect(chosen()).toBe('1 Y');
});

it.each([
  ['selects the first free slot of the days that are added', false, '2 C'],
  ['keeps a full day that the shopper has chosen', true, '0 '],
])('if no slot is free at first, %s', async (_name, isChosen, expected) => {
  const days = [day('a'), day('b', 2)];
  const { picker, set, chosen, shown } = show({ days });
  await shown;
  expect(chosen()).toBe('1 ');
  if (isChosen) picker.chooseDayAndSlot(days[0]);
  days.push(day('C', 3));
  await set({});
  expect(chosen()).toBe(expected);
});

it('selects the day’s first free slot if the chosen slot is no longer free', async () => {
  const days = [day('aBC')];
  const { chosen, shown } = show({ days, day: days[0], slot: days[0].times[0] });
  await shown;
  expect(chosen()).toBe('0 B');
});

it.each([
  ['the day that they have chosen before', 'CD', '1 '],
  ['another day if the one chosen before is full', 'cd', '0 '],
])('if the shopper has to choose the slot themselves, preselects only %s', async (_name, slots, expected) => {
  const days = [day('AB'), day(slots, 2)];
  const { picker, set, chosen, shown } = show({ days, day: days[1], isAsking: true });
  await shown;
  days.push(day('E', 3));
  await set({});
  expect(chosen()).toBe(expected);
  picker.chooseDayAndSlot(days[0]);
  expect(chosen()).toBe('0 A');
});

it.each([
  ['preselects the express slot if the shopper has chosen express delivery', { isWanted: true, fits: true, slot: 'A' }],
  [
    'preselects a scheduled slot if express delivery doesn’t accept the cart',
    { isWanted: true, fits: false, slot: 'B' },
  ],
  [
    'preselects a scheduled slot if the shopper has chosen scheduled delivery',
    { isWanted: false, fits: true, slot: 'B' },
  ],
])('%s', async (_, { isWanted, fits, slot }) => {
  const today = day('AB');
  const express = { day: { ...today, times: [today.times[0]] }, slot: today.times[0], text: 'Express', isWanted };
  const { picker, shown } = show({
    days: [today],
    express: { ...express, choose: async () => fits, leave: () => undefined },
  });
  await shown;
  expect(picker.slot()?.id).toBe(slot);
});
