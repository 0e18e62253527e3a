/** Development boards and communication modules. The form of a line: see `read-articles.ts`. */
export const boards = `
# arduino-boards
برد آردوینو اونو با تراشهٔ DIP | UNO-R3 | 465 | 99 | pcb teal 69x54 rows=14 parts=usbb+dip:328P+button+jack | پردازنده: ATmega328P؛ ولتاژ کاری: ۵ ولت؛ پایهٔ دیجیتال: ۱۴ عدد؛ ورودی آنالوگ: ۶ عدد؛ حافظهٔ فلش: ۳۲ کیلوبایت | آردوینو، arduino uno، اونو | code=blink pinout=uno files=yes models=نسخه
+ اصل | 1890 | | cond=original
+ کپی | 465 | | cond=copy
+ های‌کپی | 590 | | cond=high_copy
برد آردوینو اونو با تراشهٔ SMD و مبدل CH340 | UNO-R3-SMD | 365 | 92 | pcb blue 69x54 rows=14 parts=usbb+qfp:328P+so:CH340+jack | پردازنده: ATmega328P؛ ولتاژ کاری: ۵ ولت؛ پایهٔ دیجیتال: ۱۴ عدد؛ مبدل USB: CH340G | آردوینو، arduino uno | code=blink pinout=uno files=yes
برد آردوینو نانو با پین لحیم‌شده | NANO-V3 | 268 | 97 | pcb blue 45x18 rows=15 parts=usb+qfp:328P+button | پردازنده: ATmega328P؛ ولتاژ کاری: ۵ ولت؛ پایهٔ دیجیتال: ۱۴ عدد؛ مبدل USB: CH340 | آردوینو، arduino nano، نانو | code=blink pinout=nano models=کانکتور
+ Mini-USB | 268 |
+ Type-C | 295 | black
برد آردوینو مگا | MEGA-2560 | 920 | 90 | pcb teal 102x54 rows=18 parts=usbb+qfp:2560+button+jack | پردازنده: ATmega2560؛ ولتاژ کاری: ۵ ولت؛ پایهٔ دیجیتال: ۵۴ عدد؛ ورودی آنالوگ: ۱۶ عدد؛ حافظهٔ فلش: ۲۵۶ کیلوبایت | آردوینو، arduino mega، مگا | code=blink files=yes
برد آردوینو پرو مینی | PRO-MINI-5V | 175 | 74 | pcb blue 33x18 rows=12 parts=qfp:328P+button | پردازنده: ATmega328P؛ ولتاژ کاری: ۵ ولت؛ بسامد: ۱۶ مگاهرتز | آردوینو، arduino pro mini | code=blink models=ولتاژ
+ ۵ ولت ۱۶ مگاهرتز | 175 |
+ ۳٫۳ ولت ۸ مگاهرتز | 182 | red
برد آردوینو لئوناردو | LEONARDO-R3 | 690 | 60 | pcb teal 69x54 rows=14 parts=usb+qfp:32U4+jack | پردازنده: ATmega32U4؛ ولتاژ کاری: ۵ ولت؛ توانایی: شبیه‌سازی صفحه‌کلید و ماوس | آردوینو، arduino leonardo | code=blink
برد آردوینو پرو میکرو | PRO-MICRO-32U4 | 395 | 78 | pcb black 33x18 rows=12 parts=usb+qfp:32U4 | پردازنده: ATmega32U4؛ ولتاژ کاری: ۵ ولت؛ توانایی: شبیه‌سازی صفحه‌کلید و ماوس | آردوینو، arduino pro micro | code=blink
برد آردوینو دو | DUE-R3 | 1980 | 42 | pcb teal 102x54 rows=18 parts=usb+usb+qfp:SAM3X+jack | پردازنده: AT91SAM3X8E؛ ولتاژ کاری: ۳٫۳ ولت؛ بسامد: ۸۴ مگاهرتز | آردوینو، arduino due | code=blink
برد آردوینو اونو با پردازندهٔ ۳۲ بیتی و وای‌فای | UNO-R4-WIFI | 2450 | 70 | pcb teal 69x54 rows=14 parts=usb+qfp:RA4M1+can:S3+matrix+jack | پردازنده: RA4M1 با هستهٔ Cortex-M4؛ ولتاژ کاری: ۵ ولت؛ بی‌سیم: وای‌فای و بلوتوث؛ نمایشگر: ماتریس LED | آردوینو، arduino uno r4 | code=blink
برد توسعه با پردازندهٔ ATtiny85 و کانکتور USB | DIGISPARK-T85 | 158 | 66 | pcb blue 26x19 pins=P0,P1,P2,P3,P4,P5 parts=usb+so:T85+so:REG | پردازنده: ATtiny85؛ ولتاژ کاری: ۵ ولت؛ پایه: ۶ عدد | دیجی اسپارک، digispark | code=blink
کیت آموزشی آردوینو، ۴۵ قطعه با جعبه | KIT-UNO-45 | 2650 | 82 | box blue 190x130 label=STARTER_KIT | شامل: برد اونو، بردبورد، سنسور، نمایشگر و سیم؛ مناسب برای: شروع یادگیری | آردوینو، استارتر کیت، starter kit | code=blink files=yes
# esp-boards
برد توسعه ESP32 با ۳۰ پایه و ماژول WROOM-32 | ESP32-DEVKIT-V1 | 398 | 100 | pcb black 52x28 rows=15 parts=can:ESP32+usb+button+button | پردازنده: ESP32 دو هسته‌ای؛ ولتاژ کاری: ۳٫۳ ولت؛ بی‌سیم: وای‌فای و بلوتوث ۴٫۲؛ حافظهٔ فلش: ۴ مگابایت | ای اس پی ۳۲، node32، وای فای | code=wifi pinout=esp32 files=yes
برد توسعه ESP32 با ۳۸ پایه | ESP32-DEVKITC-V4 | 445 | 93 | pcb black 55x28 rows=19 parts=can:ESP32+usb+button+button | پردازنده: ESP32 دو هسته‌ای؛ ولتاژ کاری: ۳٫۳ ولت؛ بی‌سیم: وای‌فای و بلوتوث؛ حافظهٔ فلش: ۴ مگابایت | ای اس پی ۳۲، وای فای | code=wifi pinout=esp32 models=ماژول
+ WROOM-32D | 445 |
+ WROOM-32E | 485 | 
+ WROOM-32U با سوکت آنتن | 498 | parts=can:32U+usb+button+button
+ WROVER-B با ۸ مگابایت PSRAM | 720 | parts=can:WROVER+usb+button+button
برد توسعه ESP32-S3 با دو درگاه Type-C | ESP32-S3-N16R8 | 690 | 91 | pcb black 63x28 rows=22 parts=can:S3+usb+usb+button | پردازنده: ESP32-S3؛ حافظهٔ فلش: ۱۶ مگابایت؛ حافظهٔ PSRAM: ۸ مگابایت؛ بی‌سیم: وای‌فای و بلوتوث ۵ | ای اس پی ۳۲ | code=wifi files=yes
برد توسعه ESP32-C3 کوچک | ESP32-C3-SUPERMINI | 298 | 88 | pcb black 23x18 rows=8 parts=usb+qfn:C3+antenna | پردازنده: ESP32-C3 با هستهٔ RISC-V؛ ولتاژ کاری: ۳٫۳ ولت؛ بی‌سیم: وای‌فای و بلوتوث ۵ | ای اس پی ۳۲، سوپر مینی | code=wifi
برد توسعه ESP32-C6 با زیگبی و Thread | ESP32-C6-DEVKITC | 785 | 62 | pcb black 52x26 rows=16 parts=can:C6+usb+usb | پردازنده: ESP32-C6 با هستهٔ RISC-V؛ بی‌سیم: وای‌فای ۶، بلوتوث و زیگبی؛ ولتاژ کاری: ۳٫۳ ولت | ای اس پی ۳۲، zigbee | code=wifi
برد دوربین ESP32-CAM با لنز ۲ مگاپیکسل | ESP32-CAM | 540 | 94 | pcb black 40x27 rows=8 parts=camera+sd | پردازنده: ESP32؛ دوربین: OV2640 با ۲ مگاپیکسل؛ حافظهٔ جانبی: کارت microSD؛ ولتاژ کاری: ۵ ولت | دوربین، ای اس پی ۳۲ | code=wifi models=پروگرامر
+ بدون برد پروگرامر | 540 |
+ با برد پروگرامر CH340 | 665 | parts=camera+sd+usb
برد توسعه NodeMCU با تراشهٔ ESP8266 و مبدل CH340 | NODEMCU-V3 | 228 | 95 | pcb black 58x31 rows=15 parts=can:8266+usb+button+button | پردازنده: ESP8266؛ ولتاژ کاری: ۳٫۳ ولت؛ بی‌سیم: وای‌فای ۲٫۴ گیگاهرتز؛ مبدل USB: CH340 | نود ام سی یو، nodemcu، وای فای | code=wifi pinout=nodemcu files=yes
برد توسعه NodeMCU با مبدل CP2102 | NODEMCU-AMICA | 285 | 77 | pcb blue 49x26 rows=15 parts=can:8266+usb+button | پردازنده: ESP8266؛ ولتاژ کاری: ۳٫۳ ولت؛ مبدل USB: CP2102 | نود ام سی یو، nodemcu | code=wifi pinout=nodemcu
برد توسعه ومس با تراشهٔ ESP8266 | D1-MINI-V4 | 195 | 90 | pcb blue 34x26 rows=8 parts=can:8266+usb | پردازنده: ESP8266؛ ولتاژ کاری: ۳٫۳ ولت؛ پایهٔ دیجیتال: ۱۱ عدد | ومس، wemos، وای فای | code=wifi
برد توسعه ESP32 با نمایشگر OLED و باتری لیتیومی | ESP32-OLED-18650 | 990 | 58 | pcb white 97x30 rows=16 parts=usb+can:ESP32+oled | پردازنده: ESP32؛ نمایشگر: ۰٫۹۶ اینچ؛ باتری: 18650 | ای اس پی ۳۲ | code=oled
برد توسعه LoRa با ESP32 و نمایشگر | LORA32-433 | 1650 | 64 | pcb white 51x26 rows=18 parts=usb+oled+qfn:1276+sma | پردازنده: ESP32؛ رادیو: SX1276؛ بسامد: ۴۳۳ مگاهرتز | ای اس پی ۳۲، لورا | code=wifi
# stm32-boards
برد توسعه STM32 معروف به قرص آبی | BLUEPILL-F103C8 | 245 | 89 | pcb blue 53x23 rows=20 parts=usb+qfp:STM32+button | پردازنده: STM32F103C8T6 با هستهٔ Cortex-M3؛ بسامد: ۷۲ مگاهرتز؛ حافظهٔ فلش: ۶۴ کیلوبایت؛ ولتاژ کاری: ۳٫۳ ولت | بلو پیل، blue pill، stm32 | pinout=bluepill files=yes
برد توسعه STM32 معروف به قرص سیاه | BLACKPILL-F411 | 465 | 80 | pcb black 53x23 rows=20 parts=usb+qfn:F411+button+button | پردازنده: Cortex-M4؛ بسامد: ۱۰۰ مگاهرتز؛ حافظهٔ فلش: ۵۱۲ کیلوبایت | بلک پیل، black pill، stm32 | pinout=bluepill
برد دیسکاوری STM32 با پروگرامر | STM32F407G-DISC1 | 2950 | 55 | pcb white 97x66 rows=25 parts=usb+qfp:STLINK+qfp:F407+button+button | پردازنده: Cortex-M4؛ بسامد: ۱۶۸ مگاهرتز؛ حافظهٔ فلش: ۱ مگابایت؛ پروگرامر: ST-LINK | stm32، دیسکاوری |
برد توسعه STM32 با پردازندهٔ H7 | STM32H743VIT6 | 2480 | 44 | pcb black 67x41 rows=22 parts=usb+qfp:H743+sd+button | پردازنده: Cortex-M7؛ بسامد: ۴۸۰ مگاهرتز؛ حافظهٔ فلش: ۲ مگابایت | stm32 |
برد توسعه رزبری پای پیکو با تراشهٔ RP2040 | PICO-RP2040 | 385 | 87 | pcb green 51x21 rows=20 parts=usb+qfn:2040+button | پردازنده: RP2040 دو هسته‌ای؛ بسامد: ۱۳۳ مگاهرتز؛ حافظهٔ فلش: ۲ مگابایت | رزبری پیکو، raspberry pi pico | code=micropython pinout=pico models=نسخه
+ پین لحیم‌نشده | 385 |
+ پین لحیم‌شده | 425 |
+ با وای‌فای | 690 | parts=usb+qfn:2040+can:W
پروگرامر و دیباگر STM32 و STM8 | ST-LINK-V2 | 235 | 83 | dongle red | رابط: SWD و SWIM؛ ولتاژ خروجی: ۳٫۳ و ۵ ولت | پروگرامر، st link | models=رنگ بدنه
+ قرمز | 235 | red
+ آبی | 235 | blue
+ مشکی | 238 | black
# raspberry-pi-boards
برد رزبری پای ۵ | RPI-5 | 9450 | 93 | pcb green 85x56 rows=20 parts=soc:2712+usba+usba+rj45+usb | پردازنده: Cortex-A76 چهار هسته‌ای؛ بسامد: ۲٫۴ گیگاهرتز؛ درگاه نمایشگر: دو micro-HDMI | رزبری پای، raspberry pi 5 | code=gpiozero files=yes models=حافظهٔ رم
+ ۲ گیگابایت | 6900 |
+ ۴ گیگابایت | 7950 |
+ ۸ گیگابایت | 9450 |
+ ۱۶ گیگابایت | 14900 |
برد رزبری پای ۴ مدل B | RPI-4B | 6250 | 92 | pcb green 85x56 rows=20 parts=soc:2711+usba+usba+rj45+usb | پردازنده: Cortex-A72 چهار هسته‌ای؛ بسامد: ۱٫۵ گیگاهرتز؛ درگاه نمایشگر: دو micro-HDMI | رزبری پای، raspberry pi 4 | code=gpiozero pinout=rpi files=yes models=حافظهٔ رم
+ ۱ گیگابایت | 4800 |
+ ۲ گیگابایت | 5350 |
+ ۴ گیگابایت | 6250 |
+ ۸ گیگابایت | 8700 |
برد رزبری پای ۳ مدل B پلاس | RPI-3B-PLUS | 4650 | 70 | pcb green 85x56 rows=20 parts=soc:2837+usba+usba+rj45 | پردازنده: Cortex-A53 چهار هسته‌ای؛ رم: ۱ گیگابایت؛ شبکه: وای‌فای، بلوتوث و کابل | رزبری پای، raspberry pi 3 | code=gpiozero pinout=rpi
برد رزبری پای زیرو ۲ با وای‌فای | RPI-ZERO-2W | 2380 | 80 | pcb green 65x30 rows=20 parts=soc:3A0+usb+usb+sd | پردازنده: Cortex-A53 چهار هسته‌ای؛ رم: ۵۱۲ مگابایت؛ شبکه: وای‌فای و بلوتوث | رزبری پای، raspberry pi zero | code=gpiozero pinout=rpi
برد اورنج پای زیرو ۳ | OPI-ZERO-3 | 3350 | 58 | pcb black 55x50 rows=13 parts=soc:H618+usba+rj45+usb | پردازنده: Cortex-A53 چهار هسته‌ای؛ رم: ۱ گیگابایت؛ شبکه: وای‌فای و کابل | اورنج پای، orange pi | models=حافظهٔ رم
+ ۱ گیگابایت | 3350 |
+ ۲ گیگابایت | 3950 |
+ ۴ گیگابایت | 4990 |
دوربین رزبری پای ۵ مگاپیکسل | OV5647-CAM | 485 | 74 | pcb black 25x24 parts=camera | وضوح: ۵ مگاپیکسل؛ رابط: CSI؛ کابل: ۱۵ سانتی‌متر | رزبری پای، دوربین | code=gpiozero
دوربین رزبری پای با لنز زاویه‌باز و دید در شب | OV5647-IR | 940 | 52 | pcb black 31x26 parts=ir+camera+ir | وضوح: ۵ مگاپیکسل؛ زاویهٔ دید: ۱۶۰ درجه؛ رابط: CSI | رزبری پای، دوربین، دید در شب |
# avr-fpga-boards
برد آموزشی FPGA با تراشهٔ Cyclone | EP4CE6E22 | 3250 | 46 | pcb green 72x60 rows=20 parts=usb+qfp:EP4+segment+button+button | تراشه: EP4CE6؛ المان منطقی: ۶۲۷۲ عدد؛ بسامد: ۵۰ مگاهرتز | fpga، سیکلون |
برد توسعه FPGA با تراشهٔ Spartan | XC6SLX9 | 3980 | 40 | pcb blue 75x62 rows=24 parts=usb+qfp:SLX9+sd+button | تراشه: XC6SLX9؛ المان منطقی: ۹۱۵۲ عدد؛ بسامد: ۵۰ مگاهرتز | fpga، اسپارتان |
برد توسعه FPGA کوچک با HDMI | GW1NR-9 | 1750 | 48 | pcb black 60x26 rows=24 parts=usb+qfn:GW1N+button+button | المان منطقی: ۸۶۴۰ عدد؛ حافظهٔ PSRAM: ۶۴ مگابیت؛ نمایشگر: HDMI | fpga |
برد مینیمم AVR | ATMEGA32A-MIN | 320 | 51 | pcb green 60x45 rows=16 parts=dip:MEGA32+button+term:2 | پردازنده: ATmega32A؛ ولتاژ کاری: ۵ ولت؛ پروگرام: ISP | ای وی آر، avr | 
پروگرامر AVR با کابل ISP | USBASP-V2 | 168 | 79 | dongle silver | رابط: ISP ده پایه؛ ولتاژ: ۳٫۳ و ۵ ولت | پروگرامر، usbasp، avr |
پروگرامر PIC با سوکت ZIF | PICKIT-3.5 | 1180 | 47 | dongle black | رابط: ICSP؛ پشتیبانی: PIC و dsPIC | پروگرامر، پیک کیت |
پروگرامر حافظه و بایوس با گیرهٔ SOIC8 | CH341A | 285 | 76 | pcb green 57x27 rows=8 parts=usba+so:CH341+dip:ZIF | رابط: SPI و I2C؛ پشتیبانی: حافظهٔ سری ۲۴ و ۲۵ | پروگرامر بایوس، ch341 |
# shields
شیلد موتور آردوینو با تراشهٔ L293D | L293D-SHIELD | 185 | 75 | pcb blue 69x53 rows=14 parts=term:2+dip:L293D+dip:L293D+term:3 | تعداد موتور: ۴ موتور DC یا ۲ استپر؛ جریان: ۰٫۶ آمپر برای هر کانال | آردوینو، شیلد موتور | code=motor
شیلد CNC برای آردوینو اونو | CNC-SHIELD-V3 | 165 | 73 | pcb red 69x53 rows=14 parts=dip:X+dip:Y+dip:Z+dip:A | تعداد محور: ۴ محور؛ درایور: A4988 و DRV8825 | آردوینو، سی ان سی | code=stepper
شیلد شبکهٔ آردوینو با کارت حافظه | W5100-SHIELD | 545 | 56 | pcb blue 69x53 rows=14 parts=rj45+qfp:W5100+sd | شبکه: ۱۰/۱۰۰ مگابیت؛ حافظه: کارت microSD | آردوینو، اترنت، ethernet |
شیلد سنسور آردوینو نانو | NANO-IO-SHIELD | 118 | 61 | pcb red 57x54 rows=14 parts=jack+header+header | مناسب برای: آردوینو نانو؛ کانکتور: سه‌پایه برای هر ورودی | آردوینو |
شیلد نمایشگر و دکمه برای آردوینو | LCD-KEYPAD | 235 | 60 | lcd blue 80x58 rows=2 cols=16 buttons=5 | نمایشگر: ۱۶ در ۲ حرف؛ دکمه: ۵ عدد | آردوینو، کی پد |
برد گسترش ESP32 با ۳۰ پایه و ترمینال | ESP32-IO-30P | 145 | 72 | pcb black 70x65 rows=15 parts=header+jack+usb | مناسب برای: ESP32 با ۳۰ پایه؛ تغذیه: ۶٫۵ تا ۱۶ ولت | شیلد |
شیلد گسترش رزبری پای با چهار رله | RPI-RELAY-4 | 690 | 38 | pcb blue 85x56 rows=20 parts=relay+relay+relay+term:3 | کانال: ۴ عدد؛ جریان: ۵ آمپر | رزبری پای |
# wifi-bluetooth
ماژول وای‌فای سریال با حافظهٔ ۱ مگابایت | ESP-01S | 98 | 90 | pcb black 25x14 rows=4 parts=qfn:8266+antenna | تراشه: ESP8266؛ ولتاژ کاری: ۳٫۳ ولت؛ رابط: سریال | وای فای، esp8266 | code=wifi
ماژول وای‌فای SMD با شیلد فلزی | ESP-12F | 118 | 82 | pcb black 24x16 parts=can:8266 | تراشه: ESP8266؛ حافظهٔ فلش: ۴ مگابایت؛ ولتاژ کاری: ۳٫۳ ولت | وای فای، esp8266 | code=wifi
ماژول وای‌فای و بلوتوث ESP32 | ESP32-WROOM-32E | 265 | 89 | pcb black 26x18 parts=can:32E | تراشه: ESP32؛ ولتاژ کاری: ۳٫۳ ولت | وای فای، بلوتوث | code=wifi files=yes models=حافظهٔ فلش
+ ۴ مگابایت | 265 |
+ ۸ مگابایت | 298 |
+ ۱۶ مگابایت | 335 |
ماژول بلوتوث سریال، فرستنده و گیرنده | HC-05 | 298 | 94 | pcb blue 37x16 pins=EN,VCC,GND,TXD,RXD,STATE parts=can:HC05+button | نسخه: بلوتوث ۲٫۰؛ برد: ۱۰ متر؛ ولتاژ کاری: ۳٫۶ تا ۶ ولت؛ رابط: سریال | بلوتوث، bluetooth | code=bluetooth files=yes
ماژول بلوتوث سریال، فقط گیرنده | HC-06 | 258 | 81 | pcb blue 37x16 pins=VCC,GND,TXD,RXD parts=can:HC06 | نسخه: بلوتوث ۲٫۰؛ برد: ۱۰ متر؛ رابط: سریال | بلوتوث، bluetooth | code=bluetooth
ماژول بلوتوث کم‌مصرف | HM-10 | 385 | 72 | pcb green 37x16 pins=STATE,VCC,GND,TXD,RXD,BRK parts=can:HM10 | نسخه: بلوتوث ۴٫۰؛ تراشه: CC2541؛ برد: ۳۰ متر | بلوتوث، ble | code=bluetooth
ماژول بلوتوث صوتی با تقویت‌کننده | XY-BT-MINI | 165 | 63 | pcb blue 30x23 pins=L,G,R,G,5V parts=usb+qfn:BT+ecap | نسخه: بلوتوث ۵؛ خروجی: استریو | بلوتوث |
# rf-lora
ماژول رادیویی ۲٫۴ گیگاهرتز | NRF24L01 | 98 | 92 | pcb black 29x15 pins=GND,VCC,CE,CSN,SCK,MOSI,MISO,IRQ parts=qfn:RF+antenna | بسامد: ۲٫۴ گیگاهرتز؛ برد: ۱۰۰ متر؛ رابط: SPI؛ ولتاژ کاری: ۱٫۹ تا ۳٫۶ ولت | رادیو، ارتباط بی سیم | code=nrf files=yes models=آنتن
+ آنتن روی برد | 98 |
+ آنتن بیرونی و تقویت‌کننده PA+LNA | 265 | pcb black 41x16 parts=qfn:RF+can:PA+sma
ماژول فرستنده و گیرندهٔ ۴۳۳ مگاهرتز | FS1000A | 72 | 85 | pcb green 30x14 pins=GND,DATA,DATA,VCC parts=coil2+pot | بسامد: ۴۳۳ مگاهرتز؛ برد: ۵۰ متر؛ مدولاسیون: ASK | رادیو، ریموت، rf433 |
ماژول LoRa سریال، برد ۳ کیلومتر | E32-433T20D | 690 | 74 | pcb green 36x21 pins=M0,M1,RXD,TXD,AUX,VCC,GND parts=can:E32+sma | بسامد: ۴۳۳ مگاهرتز؛ توان: ۱۰۰ میلی‌وات؛ رابط: سریال | لورا، lora | 
ماژول LoRa با تراشهٔ SX1278 | RA-02 | 325 | 76 | pcb blue 17x16 rows=8 parts=can:RA02 | بسامد: ۴۳۳ مگاهرتز؛ رابط: SPI؛ برد: تا ۱۰ کیلومتر در دید مستقیم | لورا، lora |
ماژول LoRa با تراشهٔ SX1262 | E22-900T22D | 980 | 45 | pcb green 36x21 pins=M0,M1,RXD,TXD,AUX,VCC,GND parts=can:E22+sma | بسامد: ۸۶۸ و ۹۱۵ مگاهرتز؛ توان: ۱۶۰ میلی‌وات | لورا، lora |
ریموت ۴ کاناله با گیرندهٔ رله‌دار | RX480E-4 | 185 | 70 | remote black | بسامد: ۴۳۳ مگاهرتز؛ کانال: ۴ عدد؛ کد: یادگیرنده | ریموت، در بازکن |
ماژول گیرندهٔ مادون قرمز با ریموت | HX1838-KIT | 65 | 80 | remote white | بسامد حامل: ۳۸ کیلوهرتز؛ برد: ۸ متر | ریموت، ir، مادون قرمز |
# gsm-gps
ماژول سیم‌کارت GSM با آنتن | SIM800L-V2 | 585 | 91 | pcb red 40x28 pins=5V,GND,VDD,TXD,RXD,RST parts=can:SIM800+sim+sma | باند: چهار بانده؛ ولتاژ کاری: ۵ ولت؛ خدمات: پیامک، تماس و GPRS | سیم کارت، پیامک، gsm | code=gsm files=yes
برد GSM با تراشهٔ SIM800C و جک آداپتور | SIM800C-EVB | 1180 | 62 | pcb blue 70x50 pins=GND,TXD,RXD,VCC parts=can:800C+sim+jack+sma | باند: چهار بانده؛ تغذیه: ۵ تا ۱۸ ولت | سیم کارت، پیامک، gsm | code=gsm
ماژول اینترنت LTE با درگاه USB | A7670E | 3450 | 68 | pcb blue 62x40 pins=VCC,GND,TXD,RXD,PWK parts=can:A7670+sim+usb+sma | شبکه: LTE Cat-1 و 2G؛ تغذیه: ۵ ولت | سیم کارت، اینترنت، 4g | code=gsm
ماژول GPS با آنتن سرامیکی | NEO-6M | 545 | 89 | pcb blue 36x25 pins=VCC,RX,TX,GND parts=can:NEO6M+patch | دقت: ۲٫۵ متر؛ رابط: سریال؛ ولتاژ کاری: ۳ تا ۵ ولت | جی پی اس، مکان یاب، gps | code=gps files=yes
ماژول GPS دقیق با قطب‌نما برای پهپاد | NEO-M8N | 1950 | 66 | disc-module black | دقت: ۲ متر؛ منظومه: GPS و GLONASS؛ قطب‌نما: دارد | جی پی اس، gps، کوادکوپتر | code=gps
ماژول موقعیت‌یاب کوچک | ATGM336H | 398 | 54 | pcb black 16x13 pins=VCC,GND,TX,RX,PPS parts=can:GNSS | منظومه: GPS و BDS؛ ولتاژ کاری: ۳٫۳ تا ۵ ولت | جی پی اس، gps | code=gps
# rfid-nfc
ماژول RFID با کارت و تگ | RC522 | 145 | 95 | pcb blue 60x40 pins=SDA,SCK,MOSI,MISO,IRQ,GND,RST,3V3 parts=coil+qfn:522 | بسامد: ۱۳٫۵۶ مگاهرتز؛ رابط: SPI؛ ولتاژ کاری: ۳٫۳ ولت؛ فاصلهٔ خواندن: ۵ سانتی‌متر | کارت خوان، آر اف آی دی، mfrc522 | code=rfid files=yes
ماژول NFC و RFID | PN532-V3 | 465 | 71 | pcb red 43x41 pins=GND,VCC,SDA,SCL parts=coil+qfn:532 | بسامد: ۱۳٫۵۶ مگاهرتز؛ رابط: I2C، SPI و سریال | کارت خوان، ان اف سی | 
کارت‌خوان ۱۲۵ کیلوهرتز با خروجی سریال | RDM6300 | 215 | 59 | pcb green 39x19 pins=TX,RX,GND,VCC parts=so:RDM+coil | بسامد: ۱۲۵ کیلوهرتز؛ رابط: سریال | کارت خوان، آر اف آی دی |
تگ جاسوییچی RFID | MIFARE-1K-TAG | 12 | 77 | tag blue | بسامد: ۱۳٫۵۶ مگاهرتز؛ حافظه: ۱ کیلوبایت | تگ، آر اف آی دی | models=رنگ
+ آبی | 12 | blue
+ قرمز | 12 | red
+ زرد | 12 | yellow
+ مشکی | 13 | black
کارت سفید RFID | MIFARE-1K-CARD | 14 | 70 | card white | بسامد: ۱۳٫۵۶ مگاهرتز؛ حافظه: ۱ کیلوبایت | کارت، آر اف آی دی |
# wired-interfaces
مبدل USB به سریال TTL | CH340G-TTL | 98 | 86 | pcb red 32x16 pins=5V,VCC,3V3,TXD,RXD,GND parts=usba+so:CH340 | تراشه: CH340G؛ ولتاژ خروجی: ۳٫۳ و ۵ ولت | پروگرامر، سریال، usb ttl | files=yes
مبدل USB به سریال با تراشهٔ FTDI | FT232RL | 285 | 82 | pcb red 36x18 pins=DTR,RX,TX,VCC,CTS,GND parts=usb+so:FT232 | تراشه: FT232RL؛ ولتاژ خروجی: ۳٫۳ و ۵ ولت | سریال، ftdi، usb ttl |
مبدل USB به سریال CP2102 | CP2102-MOD | 165 | 78 | pcb blue 30x16 pins=3V3,TXD,RXD,GND,5V,DTR parts=usba+qfn:2102 | تراشه: CP2102؛ سرعت: تا ۱ مگابیت بر ثانیه | سریال، usb ttl |
مبدل RS485 به TTL | MAX485-MOD | 48 | 84 | pcb blue 44x14 pins=RO,RE,DE,DI parts=so:MAX485+term:2 | تراشه: MAX485؛ ولتاژ کاری: ۵ ولت؛ طول خط: تا ۱۲۰۰ متر | مدباس، rs485 | code=rs485
مبدل USB به RS485 صنعتی | USB-RS485 | 145 | 73 | dongle blue | تراشه: CH340؛ طول خط: تا ۱۲۰۰ متر | مدباس، rs485 |
ماژول شبکه با رابط SPI | ENC28J60 | 325 | 61 | pcb blue 52x34 pins=CLK,SO,ST,SCK,SI,CS,RST,3V3,GND parts=rj45+so:ENC | شبکه: ۱۰ مگابیت؛ رابط: SPI | اترنت، ethernet |
ماژول شبکهٔ سخت‌افزاری | W5500 | 465 | 69 | pcb blue 55x28 pins=3V3,GND,SCK,MISO,MOSI,CS,RST,INT parts=rj45+qfp:W5500 | شبکه: ۱۰/۱۰۰ مگابیت؛ رابط: SPI | اترنت، ethernet |
ماژول CAN با رابط SPI | MCP2515-MOD | 175 | 67 | pcb blue 40x28 pins=INT,SCK,SI,SO,CS,GND,VCC parts=so:2515+so:1050+term:2 | سرعت: ۱ مگابیت بر ثانیه؛ رابط: SPI | کن باس، can bus |
مبدل سطح منطقی چهار کاناله | BSS138-4CH | 28 | 79 | pcb red 16x13 pins=LV1,LV2,LV,GND,LV3,LV4 parts=smd | ولتاژ: ۳٫۳ به ۵ ولت و برعکس؛ کانال: ۴ عدد | لول شیفتر، level shifter |
مبدل RS232 به TTL با کانکتور DB9 | MAX3232-DB9 | 118 | 58 | pcb green 45x31 pins=VCC,TXD,RXD,GND parts=db9+so:3232 | تراشه: MAX3232؛ ولتاژ کاری: ۳ تا ۵٫۵ ولت | سریال، rs232 |
`;
